// The door of the encoder: instructions, frames, moves, jumps and throws. Knows no registers' contents.
//
//   encode_*.cpp      the bytes of each instruction; instruction.cpp what they share
//   emit_*.cpp        the same for code sequences: the best form, described to the scheduler
//   schedule.cpp      the order of instructions
//   moves.cpp         between registers and the frame
//   jumps.cpp         jumps to blocks that have no place yet
//   throws.cpp        run-time tests and the stubs that raise; shared_stubs.h other stubs
//   frame.cpp         the frame; late_frame.cpp one that not all ways need
//   callee_saved.cpp  the registers that it saves; monitors.cpp the monitor that it holds
//   data_table.cpp    constants behind the code, and words that it changes
//   sp_map.cpp        where esp stands, scope_map.cpp in which inlined call, line_map.cpp on which line
//   address_map.cpp   the MAP channel
#pragma once

#include "x86/data_table.h"
#include "x86/emit.h"
#include "x86/frame.h"
#include "x86/jumps.h"
#include "x86/moves.h"
#include "x86/scope_map.h"
#include "x86/sp_map.h"
#include "x86/throws.h"
