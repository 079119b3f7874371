// Reads a class file into a class record.
//
// Everything that later steps rely on is checked here: each index names an entry of the right kind, names and
// signatures are well-formed, and the code of every method can be walked. Memory of a refused class is lost.

#include <cstring>
#include <set>

#include "host/loader.h"

namespace host {

namespace {

struct Reader {
    const char *class_name;
    const uint8_t *next, *end;
    const fieldblock *member = nullptr;  // which is being read
    cp_item *cp = nullptr;
    int cp_count = 0;

    [[noreturn]] void refuse(const std::string &why) const {
        std::string place = class_name;
        if (member) place = place + "." + member->name + (*member->signature == '(' ? member->signature : "");
        throw BadClass{CLASS_FORMAT_ERROR, place + ": " + why};
    }
    const uint8_t *take(uint32_t n) {
        if (n > static_cast<size_t>(end - next)) refuse("the file is cut short");
        const uint8_t *p = next;
        next += n;
        return p;
    }
    int u1() { return *take(1); }
    int u2() {
        const uint8_t *p = take(2);
        return p[0] << 8 | p[1];
    }
    uint32_t u4() {
        const uint8_t *p = take(4);
        return static_cast<uint32_t>(p[0]) << 24 | p[1] << 16 | p[2] << 8 | p[3];
    }
    bool is(int index, int tag) const { return index > 0 && index < cp_count && cp_tag(cp, index) == tag; }
    const char *text(int index, const char *what) const {
        if (!is(index, CONSTANT_Utf8))
            refuse(std::string("constant ") + std::to_string(index) + " is no " + what);
        return cp[index].text;
    }
    const char *text(int index) const { return text(index, "text"); }
    // Name of a class entry, resolved or not.
    const char *class_entry(int index) const {
        if (!is(index, CONSTANT_Class)) refuse("constant " + std::to_string(index) + " is no class");
        return cp[cp[index].i].text;
    }
};

// The encoding of the class file: no zero bytes, one to three bytes a character.
bool is_utf8(const uint8_t *p, int n) {
    auto continues = [&](int i) { return i < n && (p[i] & 0xC0) == 0x80; };
    for (int i = 0; i < n;) {
        if (p[i] == 0) return false;
        if (p[i] < 0x80) {
            i += 1;
        } else if ((p[i] & 0xE0) == 0xC0 && continues(i + 1)) {
            i += 2;
        } else if ((p[i] & 0xF0) == 0xE0 && continues(i + 1) && continues(i + 2)) {
            i += 3;
        } else {
            return false;
        }
    }
    return true;
}

// A member's or a class's simple name.
bool is_name(const char *text) { return *text && !strpbrk(text, "./;[()"); }

void read_constants(Reader &in, ClassClass *cb) {
    int count = in.u2();
    if (count == 0) in.refuse("no constant pool");
    cp_item *cp = allocate<cp_item>(count);
    uint8_t *types = allocate<uint8_t>(count + sizeof(ClassClass *)) + sizeof(ClassClass *);
    cp[0].types = types;
    pool_class(cp) = cb;
    for (int i = 1; i < count; ++i) {
        int tag = in.u1();
        types[i] = tag;
        switch (tag) {
            case CONSTANT_Utf8: {
                int n = in.u2();
                const uint8_t *p = in.take(n);
                if (!is_utf8(p, n)) in.refuse("constant " + std::to_string(i) + " is badly encoded");
                char *text = allocate<char>(n + 1);
                memcpy(text, p, n);
                cp[i].text = text;
                break;
            }
            case CONSTANT_Integer:
            case CONSTANT_Float:
                cp[i].u = in.u4();
                break;
            case CONSTANT_Long:
            case CONSTANT_Double:
                if (i + 1 >= count) in.refuse("constant " + std::to_string(i) + " has no second half");
                cp[i + 1].u = in.u4();
                cp[i].u = in.u4();
                ++i;
                break;
            case CONSTANT_Class:
            case CONSTANT_String:
                cp[i].u = in.u2();
                break;
            case CONSTANT_Fieldref:
            case CONSTANT_Methodref:
            case CONSTANT_InterfaceMethodref:
            case CONSTANT_NameAndType:
                cp[i].u = in.u4();
                break;
            default:
                in.refuse("constant " + std::to_string(i) + " has the unknown tag " + std::to_string(tag));
        }
    }
    cb->constantpool = in.cp = cp;
    cb->constantpool_count = in.cp_count = count;
}

void check_constants(const Reader &in) {
    auto check = [&](int i) {
        int high = in.cp[i].u >> 16, low = in.cp[i].u & 0xFFFF;
        switch (cp_tag(in.cp, i)) {
            case CONSTANT_Class:
                return is_class_name(in.text(low));
            case CONSTANT_String:
                return in.is(low, CONSTANT_Utf8);
            case CONSTANT_NameAndType:
                return in.is(high, CONSTANT_Utf8) && in.is(low, CONSTANT_Utf8);
            case CONSTANT_Fieldref:
            case CONSTANT_Methodref:
            case CONSTANT_InterfaceMethodref: {
                if (!in.is(high, CONSTANT_Class) || !in.is(low, CONSTANT_NameAndType)) return false;
                const char *name = in.text(in.cp[low].u >> 16), *signature = in.text(in.cp[low].u & 0xFFFF);
                int n_words;
                return is_name(name) &&
                       (cp_tag(in.cp, i) == CONSTANT_Fieldref ? is_field_signature(signature)
                                                              : is_method_signature(signature, &n_words));
            }
            default:
                return true;
        }
    };
    for (int i = 1; i < in.cp_count; ++i) {
        if (!check(i)) in.refuse("constant " + std::to_string(i) + " is malformed");
    }
}

void read_implements(Reader &in, ClassClass *cb) {
    cb->cbImplementsCount = in.u2();
    cb->implements = allocate<uint16_t>(cb->cbImplementsCount);
    for (int i = 0; i < cb->cbImplementsCount; ++i) {
        cb->implements[i] = in.u2();
        if (in.class_entry(cb->implements[i])[0] == '[') in.refuse("an array as interface");
    }
}

// Name, signature and flags, which fields and methods have alike.
void read_member(Reader &in, ClassClass *cb, fieldblock *fb, std::set<uint32_t> &known) {
    fb->clazz = cb;
    fb->access = in.u2() & ~ACC_MACHINE_COMPILED;
    fb->name = in.text(in.u2());
    fb->signature = in.text(in.u2());
    fb->ID = member_id(fb->name, fb->signature);
    in.member = fb;
    if (!known.insert(fb->ID).second) in.refuse("declared twice");
}

// Until linking, a constant value's index stands in the field's value.
void read_fields(Reader &in, ClassClass *cb) {
    std::set<uint32_t> known;
    cb->fields_count = in.u2();
    cb->fields = allocate<fieldblock>(cb->fields_count);
    for (fieldblock *fb = cb->fields; fb < cb->fields + cb->fields_count; ++fb) {
        read_member(in, cb, fb, known);
        if (!is_name(fb->name) || !is_field_signature(fb->signature)) {
            in.refuse(std::string("malformed field of type ") + fb->signature);
        }
        for (int n = in.u2(); n > 0; --n) {
            const char *attribute = in.text(in.u2());
            uint32_t size = in.u4();
            if (strcmp(attribute, "ConstantValue") != 0) {
                in.take(size);
                continue;
            }
            if (size != 2) in.refuse("malformed constant value");
            int index = in.u2();
            int tag = strchr("ZBCSI", *fb->signature)                    ? CONSTANT_Integer
                      : *fb->signature == 'J'                            ? CONSTANT_Long
                      : *fb->signature == 'F'                            ? CONSTANT_Float
                      : *fb->signature == 'D'                            ? CONSTANT_Double
                      : strcmp(fb->signature, "Ljava/lang/String;") == 0 ? CONSTANT_String
                                                                         : 0;
            if (!tag || !in.is(index, tag)) in.refuse("constant value of the wrong kind");
            if (fb->access & ACC_STATIC) fb->u.static_value = index;
        }
    }
}

void read_line_table(Reader &in, methodblock *mb) {
    int n = in.u2(), old = mb->line_table_length;  // a method may have several tables
    linenumber *lines = allocate<linenumber>(old + n);
    if (old) memcpy(lines, mb->line_table, old * sizeof(linenumber));
    for (int i = old; i < old + n; ++i) {
        lines[i].pc = in.u2();
        lines[i].line = in.u2();
    }
    mb->line_table = lines;
    mb->line_table_length = old + n;
}

// The end of each range stays exclusive, as in the file, until `check_code` has seen the instructions.
void read_code(Reader &in, methodblock *mb) {
    if (mb->code) in.refuse("two bodies");
    mb->maxstack = in.u2();
    mb->nlocals = in.u2();
    uint32_t length = in.u4();
    if (length == 0 || length > 65535) in.refuse("a body of " + std::to_string(length) + " bytes");
    if (mb->nlocals < mb->args_size) in.refuse("fewer locals than arguments");
    mb->code_length = length;
    const uint8_t *code = in.take(length);
    mb->code = allocate<uint8_t>(length);
    memcpy(mb->code, code, length);
    int n = in.u2();
    exceptiontable *table = allocate<exceptiontable>(n);
    for (int i = 0; i < n; ++i) {
        table[i].start_pc = in.u2();
        table[i].end_pc = in.u2();
        table[i].handler_pc = in.u2();
        int type = in.u2();
        table[i].catchType = type;
        if (type) in.class_entry(type);
    }
    mb->exception_table = table;
    mb->exception_table_length = n;
    for (int k = in.u2(); k > 0; --k) {
        const char *attribute = in.text(in.u2());
        uint32_t size = in.u4();
        const uint8_t *after = in.take(size);
        if (strcmp(attribute, "LineNumberTable") == 0) {
            Reader part = in;
            part.next = after;
            part.end = after + size;
            read_line_table(part, mb);
        }
    }
}

void read_methods(Reader &in, ClassClass *cb) {
    std::set<uint32_t> known;
    cb->cbMethodsCount = in.u2();
    cb->methods = allocate<methodblock>(cb->cbMethodsCount);
    for (methodblock *mb = cb->methods; mb < cb->methods + cb->cbMethodsCount; ++mb) {
        read_member(in, cb, &mb->fb, known);
        bool is_init = strcmp(mb->fb.name, "<init>") == 0, is_clinit = strcmp(mb->fb.name, "<clinit>") == 0;
        int n_words;
        if (!is_name(mb->fb.name) || !is_method_signature(mb->fb.signature, &n_words) ||
            (mb->fb.name[0] == '<' && !is_init && !is_clinit)) {
            in.refuse("malformed method");
        }
        mb->result_type = strchr(mb->fb.signature, ')')[1];
        if (is_clinit)
            mb->fb.access = (mb->fb.access | ACC_STATIC) & ~(ACC_ABSTRACT | ACC_NATIVE | ACC_SYNCHRONIZED);
        n_words += !(mb->fb.access & ACC_STATIC);
        if (n_words > 255) in.refuse("too many arguments");
        mb->args_size = n_words;

        int access = mb->fb.access;
        bool wrong =
            (is_init && ((access & (ACC_STATIC | ACC_ABSTRACT | ACC_NATIVE)) || mb->result_type != 'V')) ||
            (is_clinit && strcmp(mb->fb.signature, "()V") != 0) ||
            ((access & ACC_ABSTRACT) && (access & (ACC_STATIC | ACC_PRIVATE | ACC_FINAL | ACC_NATIVE))) ||
            ((cb->access & ACC_INTERFACE) && !is_clinit && !(access & ACC_ABSTRACT));
        if (wrong) in.refuse("flags that exclude each other");
        for (int n = in.u2(); n > 0; --n) {
            const char *attribute = in.text(in.u2());
            uint32_t size = in.u4();
            const uint8_t *after = in.take(size);
            if (strcmp(attribute, "Code") == 0) {
                Reader part = in;
                part.next = after;
                part.end = after + size;
                read_code(part, mb);
            }
        }
        bool has_code = mb->code != nullptr;
        if (has_code == ((access & (ACC_ABSTRACT | ACC_NATIVE)) != 0)) {
            in.refuse(has_code ? "a body where none may be" : "no body");
        }
    }
}

void read_attributes(Reader &in, ClassClass *cb) {
    for (int n = in.u2(); n > 0; --n) {
        const char *attribute = in.text(in.u2());
        uint32_t size = in.u4();
        const uint8_t *p = in.take(size);
        if (strcmp(attribute, "SourceFile") == 0 && size == 2) cb->source_file = in.text(p[0] << 8 | p[1]);
    }
}

}  // namespace

static bool is_class_name(const char *text, const char *end) {
    char before = '/';
    for (; text < end; before = *text++) {
        if (strchr(".;[()", *text) || (*text == '/' && before == '/')) return false;
    }
    return before != '/';
}

bool is_class_name(const char *text) {
    return *text == '[' ? is_field_signature(text) : is_class_name(text, strchr(text, 0));
}

// The end of the type that starts here, or 0.
static const char *skip_type(const char *p) {
    int dimensions = 0;
    for (; *p == '['; ++p) ++dimensions;
    if (dimensions > 255) return nullptr;
    if (*p && strchr("ZBCSIJFD", *p)) return p + 1;
    if (*p != 'L') return nullptr;
    const char *end = strchr(p, ';');
    return end && is_class_name(p + 1, end) ? end + 1 : nullptr;
}

bool is_field_signature(const char *text) {
    const char *end = skip_type(text);
    return end && *end == 0;
}

bool is_method_signature(const char *text, int *n_words) {
    if (*text != '(') return false;
    *n_words = 0;
    const char *p = text + 1;
    while (*p != ')') {
        *n_words += is_wide(p) ? 2 : 1;
        p = skip_type(p);
        if (!p) return false;
    }
    return strcmp(p + 1, "V") == 0 || is_field_signature(p + 1);
}

ClassClass *parse_class(const char *name, const uint8_t *data, size_t size) {
    Reader in{name, data, data + size};
    if (in.u4() != 0xCAFEBABE) in.refuse("no class file");
    int minor = in.u2(), major = in.u2();
    if (major != 45 && major != 46) {  // 46 is what the assembler writes, and means the same instructions
        in.refuse("version " + std::to_string(major) + "." + std::to_string(minor) +
                  " of the class file, not 45 or 46");
    }
    ClassClass *cb = allocate<ClassClass>();
    read_constants(in, cb);
    check_constants(in);
    cb->access = in.u2() & ~ACC_MACHINE_COMPILED;
    cb->name = in.class_entry(in.u2());
    if (strcmp(cb->name, name) != 0) in.refuse(std::string("the file holds class ") + cb->name);
    int super = in.u2();
    bool is_root = strcmp(name, "java/lang/Object") == 0;
    if ((super == 0) != is_root) in.refuse(is_root ? "has a superclass" : "has no superclass");
    if (super) cb->superclass_name = in.class_entry(super);
    if (super && (cb->superclass_name[0] == '[')) in.refuse("an array as superclass");
    if ((cb->access & ACC_INTERFACE) && (is_root || strcmp(cb->superclass_name, "java/lang/Object") != 0)) {
        in.refuse("an interface whose superclass is not java/lang/Object");
    }
    read_implements(in, cb);
    read_fields(in, cb);
    read_methods(in, cb);
    in.member = nullptr;
    read_attributes(in, cb);
    for (methodblock *mb = cb->methods; mb < cb->methods + cb->cbMethodsCount; ++mb) {
        if (mb->code) check_code(cb, mb);
    }
    return cb;
}

}  // namespace host
