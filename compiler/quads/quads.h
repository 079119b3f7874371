// Pass 3, second half: every operation gets explicit operands, and the passes that work on them.
//
//   form/            operations get their operands
//     transform.cpp      what operations do silently becomes operations, with a file for each family
//     generate.cpp       stack slots become locals; operand_rules.cpp has the operands of each opcode
//   simplify/        what is settled while compiling, and what nobody reads
//     copies.cpp         copies and constants travel on; fold.cpp computes what they settle
//     constants.h        what literals are worth, and where new constants lie
//     dead_stores.cpp    what nobody reads goes
//     known_ways.cpp     branches that are decided on a way to them are passed by
//     neighbours.cpp     one test for the bounds of neighbouring elements
//     moved_elements.cpp what is stored where it was read tests no type
//     quotients.cpp      quotient and remainder of the same operands share a division
//     widened_ints.cpp   products and sums of longs that are ints
//     long_words.cpp     longs of which one word is enough become ints
//   objects/         what a method makes for itself, and monitors
//     local_objects.cpp  objects that nobody else sees become locals
//     fresh_receivers.cpp  calls of new objects need no guard
//     own_objects.cpp    inlined monitors that nobody else could want go
//     monitors.cpp       and those that are held already
//     late_monitors.cpp  inlined monitors that a single thread leaves alone
//   common/          what has been computed and still holds is not computed again
//   versions/        loops, and nests of them, whose indexes are tested once, before they begin
//   live/            what code generation wants to know
//     liveness.cpp       which locals live where
//     local_copies.cpp   takes away the copies that a block makes for itself, and sums that only find
//                        elements; values learn in which register their reader wants them
//     double_ranges.cpp  results that must be brought into the range of a double
//     folded_loads.cpp   what is read once is read where it lies
//     throw_paths.cpp    blocks that cannot but throw, or call
//   chains/          which definition reaches which use; off unless asked for
//   dataflow.h       solvers of dataflow problems
//   elements.h       which stores may change an element
//   order.cpp        the order of the blocks
//   operations.h     how passes write operations; last_writer.h finds who wrote a local last
//
// clang-format off
//
// ---- The quadruple form, as code generation reads it
//
// An operation has a destination (MC_NOT_USE when it has none) and, by `Get_UD_FORM`, no source, one, two, or a
// list. `for_each_source` visits them in the order below. Operations with `Get_REMOVED` are skipped.
//
// Every value is a local, an argument or a literal; there is no operand stack. With n the method's own locals
// (`nlocals_before_quad`), i = `max_int_stack`, f = `max_fp_stack`, and a = `n_expand_locals_by_arg`:
//
//   0 .. n-1          the method's locals; parameters that come on the stack live in the caller's frame.
//                     Those below a are not used: see the last range
//   n .. n+i-1        integer slots of the former operand stack
//   n+i .. n+i+f-1    its floating-point slots
//   n+i+f .. +a-1     locals 0 to a-1 of a method whose parameters all come in registers: the caller keeps no room
//   behind them       scratch locals of expanded callees; `nlocals` counts all
//
// A long or double takes two neighbours and is named by the first; a long's high word is in the first. No local
// ever holds both an integer or reference and a floating-point value. Source and destination of one operation
// may overlap by a word (LMOVE, I2L, L2I): read all sources before the destination is written.
//
//   literal    MC_POS_LITERAL, MC_NEG_LITERAL: the value stands in the operand; a float 1 is 1.0f. A long that
//              fits has type QTYPE_INT. MC_IdxLITERAL: the record's imm32 is the int, or the address of the
//              long, float, double or string reference in its constant-pool slot
//   argument   MC_ARGUMENT: data_pair.first numbers the integer words of the call (floats and doubles apart),
//              data_pair.second all its words. Integer words 0, 1 and 2 are in registers 0, 1 and 2, word by
//              word: a long may lie half in register 2 and half in memory. All others are in memory
//
//   operation                  destination <- sources              remarks
//   ILOAD ICONST ISTORE IMOVE  int <- int
//   ALOAD ACONST ASTORE AMOVE  ref <- ref                          null is MC_POS_LITERAL 0
//   LLOAD LCONST LSTORE LMOVE  long <- long                        the same for float and double
//   IOP2 LOP2 FOP2 DOP2        type <- type, type                  Get_SUBOP; div and rem of int and long may raise.
//                                                                  Longs: an int local is widened by its sign, with
//                                                                  TAG_UNSIGNED by 0
//   IOP1 LOP1 FOP1 DOP1        type <- type                        Get_SUBOP; ROUND of a double: a copy within its range
//   LOP15                      long <- long, int                   Get_SUBOP, a shift
//   I2L ... D2F                type <- type
//   LCMP2 FCMP2 DCMP2          int <- type, type                   -1, 0, 1; `index` JMP_LT: unordered is -1, JMP_GT: 1
//   ICMP1 ACMP1                - <- type                           Get_COMPARE with 0 or null
//   ICMP2 ACMP2                - <- type, type                     Get_COMPARE
//   LCMP2_JMP FCMP2_JMP DCMP2_JMP  - <- type, type                 Get_COMPARE; `index2`: as `index` of FCMP2
//   SWITCH                     - <- int
//   IRETURN ... ARETURN        MC_RETURN <- value
//   OTHERS                     none; RET: - <- ref                 the return address
//   JSR                        ref <- -                            the return address
//   GOTO                       none
//   NULLCHECK                  - <- ref                            QF2_NULLCHECK: test it; else the next access may fault
//   ARRAYLENGTH                int <- array
//   SIZECHECK                  - <- int, int                       index, length
//   IALOAD ... AALOAD          value <- array, int                 Get_TYPE of IALOAD: IaloadOp
//   IASTORE ... AASTORE        - <- list: array, int, value        no checks: they are operations of their own
//   TARGETTYPELOAD             int <- array, int                   class of the elements; the array as QTYPE_EADDR,
//                                                                  the int is its length
//   CLASSTYPECHECK             - <- int, ref                       class of the elements, value to be stored; `resolved`:
//                                                                  a class that takes the value, if one is known;
//                                                                  with QF2_NO_SUBCLASS the first is the array
//   IGETFIELD ... AGETFIELD    value <- object
//   IPUTFIELD ... APUTFIELD    - <- object, value
//   IGETSTATIC ... AGETSTATIC  value <- -
//   IPUTSTATIC ... APUTSTATIC  - <- value
//   NEW                        ref <- -
//   NEWARRAY ANEWARRAY         ref <- int
//   MULTIANEWARRAY             ref <- ints                         outermost first; 0, 1, 2 or a list
//   CHECKCAST                  - <- ref                            the value stays where it is; QF2_NULL_FAULTS: null
//                                                                  does not pass
//   INSTANCEOF                 int <- ref
//   MONITOR                    - <- ref                            Get_TYPE: MonitorOp
//   SCONST                     ref <- MC_IdxLITERAL
//   CLSINITIALIZE              none                                class in imm32; QF2_AFTER_ALLOCATION: behind NEW
//   ATHROW                     - <- ref                            its null check stands before it
//   OBJECTLINK                 ref <- -                            first in a handler: the exception
//   ILOCALCOPY LLOCALCOPY ALOCALCOPY  local <- argument            first in block 1, which is entered once
//   METHODTABLELOAD            vmptr <- ref
//   METHODBLOCKLOAD            vmptr <- vmptr, literal             the literal is the slot of the method table
//   IARGCOPY ... AARGCOPY      argument <- value                   for the invoke that follows, last argument first
//   IINVOKE ... VINVOKE        value <- list                       Get_INVOKE_OP. The arguments as MC_ARGUMENT; before
//                                                                  them, for the virtual kinds, a local: the method block,
//                                                                  for kind 9 the method table; kind 12, which goes to the
//                                                                  only target, and unresolved calls have none
//
// A source marked TAG_FROM_MEMORY is read where its load would find it, and the load before makes no code: see
// can_fold_load.
//
// A block that ends in a compare has two successors, one that ends in a switch those of the jump table; any other
// has one, and its jump may be a NOP. Blocks carry `entry_live_locals` and `exit_live_locals`, and operands
// TAG_LASTUSE, unless `Is_no_livevar_minfo`: on a source, the local is dead after the operation (so never on one that
// is the destination, too, unless that is TAG_FROM_MEMORY); on a destination, the value is never read.
//
// clang-format on
#pragma once

#include "ir/method.h"

// What the driver hands to every pass of the quadruple phase.
struct dfq_attr {
    uint32_t flags;          // DFQ_
    uintptr_t handler_live;  // locals live at the entry of any handler: a set, or a vector for more than 32
    uintptr_t jsr_live;      // ... of any subroutine
    int32_t ndfs;
    int32_t *dfs_list;  // cached order of get_new_dfs_list, or null
};

enum DfqFlags : uint32_t {
    DFQ_CFG_CHANGED = 0x0040,    // the driver rebuilds the depth-first list
    DFQ_COMMONED = 0x1000,       // copy propagation must run again
    DFQ_DEAD_STORES = 0x2000,    // dead stores must be removed again
    DFQ_NULLCHECKS = 0x4000,     // null checks are worth a pass
    DFQ_LOCAL_OBJECTS = 0x8000,  // objects became locals
    DFQ_LONG_WORDS = 0x10000,    // there are longs of which one word is enough
};

// Makes operations of what operations do silently. Needs the stack tops of the operand-stack simulation.
// 0: done, 1: failed.
int Bytecode_Transformation(methodinformation *minfo);

// The blocks in the order of the passes: the depth-first list, then each subroutine's.
void get_new_dfs_list(methodinformation *minfo, dfq_attr *dfq, int32_t *n, int32_t **list);
// For passes that have changed edges or added blocks.
void order_blocks_anew(methodinformation *minfo, dfq_attr *dfq);

// ---- The passes, in the order of their first run. Each gives 0, or 1 when it failed.
int generate_quadruple(methodinformation *minfo);
int dataflow_Q_copypropa(methodinformation *minfo, dfq_attr *dfq, bool first);
int dataflow_Q_deadstore(methodinformation *minfo, dfq_attr *dfq);
// By block, 1 + the only successor that remains, or 0: the branches go, and all tables are made anew.
void follow_decisions(methodinformation *minfo, dfq_attr *dfq, const uint8_t *decided);
void bind_fresh_receivers(methodinformation *minfo, dfq_attr *dfq);
int keep_local_objects(methodinformation *minfo, dfq_attr *dfq);
int take_known_ways(methodinformation *minfo, dfq_attr *dfq);
void drop_monitors_of_own_objects(methodinformation *minfo, dfq_attr *dfq);
int dataflow_Q_syncopt(methodinformation *minfo, dfq_attr *dfq);
int leave_loops_for_calls(methodinformation *minfo, dfq_attr *dfq);
int keep_texts(methodinformation *minfo, dfq_attr *dfq);
int dataflow_Q_nullcheck(methodinformation *minfo, dfq_attr *dfq);
int dataflow_Q_commoning(methodinformation *minfo, dfq_attr *dfq);
// Bounds checks or branches to a throw, and no calls.
bool has_only_checks(const methodinformation *minfo, const loopattribute *level);
// Innermost ones. Leaves DFQ_COMMONED when there were some.
int drop_counting_loops(methodinformation *minfo, dfq_attr *dfq);
int version_loops(methodinformation *minfo, dfq_attr *dfq);
int join_neighbour_checks(methodinformation *minfo, dfq_attr *dfq);
int drop_type_tests(methodinformation *minfo, dfq_attr *dfq);
int share_quotients(methodinformation *minfo);
int narrow_compares(methodinformation *minfo, dfq_attr *dfq);
int take_widened_ints(methodinformation *minfo, dfq_attr *dfq);
int narrow_longs(methodinformation *minfo, dfq_attr *dfq);
int dataflow_Q_propagate_null_exception(methodinformation *minfo, dfq_attr *dfq);
int put_off_monitors(methodinformation *minfo);
int dataflow_Q_livevar(methodinformation *minfo, dfq_attr *dfq);
int remove_local_copies(methodinformation *minfo);
int keep_doubles_in_range(methodinformation *minfo);
int fold_loads(methodinformation *minfo);
int dataflow_athrow(methodinformation *minfo, dfq_attr *dfq);
int dataflow_Q_meantime(methodinformation *minfo, dfq_attr *dfq);
int dataflow_Q_calldom(methodinformation *minfo, dfq_attr *dfq);
