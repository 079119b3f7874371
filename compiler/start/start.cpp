// The library's two exported entries.

#include <cstring>

extern "C" int java_lang_Compiler_start(void **) { return 0; }

extern "C" void jit_CompilerVersion(char *buf, int size) {
    if (size > 0) std::strncpy(buf, "V3.5-KOLVEN1.1", size);
}
