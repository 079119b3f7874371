#include "quads/elements.h"

#include <algorithm>

#include "ir/effects.h"
#include "memory/pool.h"
#include "graph/graph.h"

static bool makes_array(const cattr *c) {
    return Get_OPC(c) == OPC_NEWARRAY || Get_OPC(c) == OPC_ANEWARRAY || Get_OPC(c) == OPC_MULTIANEWARRAY;
}

ArrayOrigins find_array_origins(const methodinformation *minfo) {
    // The locals come from a frame of the interpreter, which has done more than the blocks show.
    if (Is_transfer_point_minfo(minfo)) return {};
    bool makes_arrays = false;
    for (const bbattribute *bb : reachable_blocks(minfo))
        makes_arrays |= std::any_of(bb->code, bb->code + bb->n_code, makes_array);
    if (!makes_arrays) return {};
    int32_t *of = wmem_new<int32_t>(minfo->wsid_local, minfo->nlocals);  // 0: nothing yet
    // Some parameters come without an operation.
    std::fill_n(of, std::min<int>(minfo->mb->args_size, minfo->nlocals), int32_t{ArrayOrigins::PARAMETER});
    int32_t number = 0;
    for (const bbattribute *bb : reachable_blocks(minfo))
        for (const cattr *c : operations(bb)) {
            ++number;
            const LocalWords written = words_of(dest_cattr(c));
            for (int i = written.first; i < written.end(); ++i) {
                if (does(c, P_RECEIVES_ARGUMENT) && (of[i] == 0 || of[i] == ArrayOrigins::PARAMETER))
                    of[i] = ArrayOrigins::PARAMETER;
                else
                    of[i] = of[i] == 0 && makes_array(c) ? number : int32_t{ArrayOrigins::UNKNOWN};
            }
        }
    std::replace(of, of + minfo->nlocals, 0, int32_t{ArrayOrigins::UNKNOWN});
    return {of};
}

// An int array is never one of smaller elements; these are not told apart.
static bool may_be_same_array(int a, int b) { return (a == IALOAD_OP_I) == (b == IALOAD_OP_I); }

bool changes_element(const cattr *c, const ElementLoad &load, const ArrayOrigins &origins) {
    const int changed = memory_changed(c);
    if (!(changed & MEMORY_ELEMENTS)) return false;
    if (changed == MEMORY_ALL || !does(c, P_INDEXES) || !Get_UD_MULTIPLEOPRND(c)) return true;
    const qoperand *array = c->quadruple.source.list, *value = array->next->next;
    if (!value) return true;
    if (type_opcodes[Get_type_dunit(&value->source)].element_load != load.opcode) return false;
    if (load.opcode == OPC_IALOAD && !may_be_same_array(Get_TYPE(c), load.type)) return false;
    return load.array < 0 || !is_local_dunit(&array->source) ||
           !origins.differ(data_dunit(&array->source), load.array);
}
