// Finds calls of System.arraycopy whose two arrays are known to hold the same type of elements, so that the
// copy can be made in line.
//
// What is known of the arguments hangs on the stack map of the invocation.

#include <cstring>

#include "machine/object.h"
#include "quads/form/transform.h"

// Signature-like text of an array argument, "[I"; its length in `length`, 0 when nothing is known.
static const char *array_text(const stackmap_entry &argument, int *length) {
    const stackmap_info *info = argument.info;
    *length = 0;
    if (!info || !info->data) return "";
    const char *text = "";
    if (info->kind == SMI_CLASS) text = static_cast<const ClassClass *>(info->data)->name;
    if (info->kind == SMI_FIELD) text = static_cast<const fieldblock *>(info->data)->signature;
    if (info->kind == SMI_SIGNATURE) {
        *length = info->length;
        return static_cast<const char *>(info->data);
    }
    *length = std::strlen(text);
    return text;
}

static int element_type_of(const char *text, int length) {
    if (length < 2 || text[0] != '[') return -1;
    switch (text[1]) {
        case 'Z':
            return T_BOOLEAN;
        case 'C':
            return T_CHAR;
        case 'F':
            return T_FLOAT;
        case 'D':
            return T_DOUBLE;
        case 'B':
            return T_BYTE;
        case 'S':
            return T_SHORT;
        case 'I':
            return T_INT;
        case 'J':
            return T_LONG;
        case 'L':
        case '[':
            return T_OBJECT;
        default:
            return -1;
    }
}

static bool calls_arraycopy(const bbattribute *bb, const cattr *c) {
    if (Get_INVOKE_ARGS(c) != 5 || Is_UnResolve(c) || Get_INVOKE_INDEX(c) == 0) return false;
    const methodblock *callee = bb->clazz->constantpool[Get_INVOKE_INDEX(c)].mb;
    return std::strcmp(callee->fb.name, "arraycopy") == 0 &&
           std::strcmp(callee->fb.clazz->name, "java/lang/System") == 0 &&
           std::strcmp(callee->fb.signature, "(Ljava/lang/Object;ILjava/lang/Object;II)V") == 0;
}

int recognize_arraycopy(const methodinformation *minfo, const bbattribute *bb, cattr *c) {
    if (!calls_arraycopy(bb, c) || is_set(minfo, B_NINLINE_ARRAYCOPY)) return -1;
    const auto *map = static_cast<const stackmap *>(Get_INVOKE_STACKMAP(c));
    if (!map || map->n_entries < 5) return -1;

    const stackmap_entry *arguments = map->entries + map->n_entries - 5;
    int from_length, to_length;
    const char *from = array_text(arguments[0], &from_length), *to = array_text(arguments[2], &to_length);
    const int type = element_type_of(from, from_length);
    if (type < 0 || from_length != to_length || std::memcmp(from, to, from_length) != 0) return -1;

    // Positions and length that cannot be negative need no test; a negative one is left to the call.
    static constexpr struct {
        int entry;
        uint32_t mark;
    } numbers[] = {{1, CATTR_FROM_NOT_NEGATIVE}, {3, CATTR_TO_NOT_NEGATIVE}, {4, CATTR_LENGTH_NOT_NEGATIVE}};
    uint32_t marks = 0;
    for (const auto &number : numbers) {
        const stackmap_info *info = arguments[number.entry].info;
        if (!info || info->kind != SMI_INT_RANGE) continue;
        if (info->upper < 0) return -1;
        if (info->lower >= 0) marks |= number.mark;
    }
    c->attr &=
        ~(CATTR_FROM_NOT_NEGATIVE | CATTR_TO_NOT_NEGATIVE | CATTR_LENGTH_NOT_NEGATIVE | CATTR_NO_BOUNDSCHECK);
    c->attr |= marks;
    return type;
}
