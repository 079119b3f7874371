// The loop optimiser, part of pass 2. It works on the stack form, and most of it on valid loops alone.
//
//   turn_loops.cpp   the test moves from the top of a loop to its bottom
//   short_loops.cpp  loops of a few rounds become copies of their body
//   not_chains.cpp   several NOTs become at most one, and none before a branch
//   array_fills.cpp  loops that fill an array become one operation
//   first_rounds.cpp the first round moves before a loop that repeats parts of it
//   dag/             what the operations of a loop compute
#pragma once

#include "ir/method.h"

// Enters each loop through a copy of its tests, so that a round needs one jump, and gives valid ones an entry
// pad: a block before it, through which alone it is entered. 1: done.
int dup_loop_controllers(methodinformation *minfo);

// Repeats the body of each innermost loop whose few rounds are known as often as it runs. Needs entry pads
// and joined blocks; the loops around them get new pads. False: there was none.
bool unroll_short_loops(methodinformation *minfo);

// Leaves one NOT of several in a row, wherever they stand, and none that a branch takes. 1: done.
int reduce_not_chains(methodinformation *minfo);

// Makes one operation of each loop that only fills an array. Needs loops that have been turned, and their
// blocks joined. 1: done.
int loop_optimization(methodinformation *minfo);

// Computes common values once, in each loop or outside it. 1: done.
int common_loops(methodinformation *minfo);

// Copies a loop's first round before it where that spares later rounds work. Needs entry pads. 1: done.
int split_first_rounds(methodinformation *minfo);

// The type of an IASTORE's elements, T_, when a fill can write them; else 0.
int filled_type(const cattr *store);
