// The passes of the quadruple phase, in the order of their first run. Each gives 0, or 1 when it failed.
#pragma once

#include "quads/quads.h"

int generate_quadruple(methodinformation *minfo);
int dataflow_Q_nullcheck(methodinformation *minfo, dfq_attr *dfq);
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
int join_range_tests(methodinformation *minfo, dfq_attr *dfq);
int keep_texts(methodinformation *minfo, dfq_attr *dfq);
int dataflow_Q_commoning(methodinformation *minfo, dfq_attr *dfq);
// Bounds checks or branches to a throw, and no calls.
bool has_only_checks(const methodinformation *minfo, const loopattribute *level);
int version_loops(methodinformation *minfo, dfq_attr *dfq);
int leave_last_rounds(methodinformation *minfo, dfq_attr *dfq);
int share_quotients(methodinformation *minfo);
int narrow_compares(methodinformation *minfo, dfq_attr *dfq);
int narrow_longs(methodinformation *minfo, dfq_attr *dfq);
int dataflow_Q_propagate_null_exception(methodinformation *minfo, dfq_attr *dfq);
int put_off_monitors(methodinformation *minfo);
int dataflow_Q_livevar(methodinformation *minfo, dfq_attr *dfq);
int remove_local_copies(methodinformation *minfo);
int dataflow_Q_meantime(methodinformation *minfo, dfq_attr *dfq);
int dataflow_Q_calldom(methodinformation *minfo, dfq_attr *dfq);
int fold_loads(methodinformation *minfo);
int dataflow_athrow(methodinformation *minfo, dfq_attr *dfq);
