// The door of the encoder: instructions, frames, moves, jumps and throws. Knows no operations and no
// registers' contents.
#pragma once

#include "x86/data_table.h"
#include "x86/emit.h"
#include "x86/frame.h"
#include "x86/jumps.h"
#include "x86/moves.h"
#include "x86/scope_map.h"
#include "x86/sp_map.h"
#include "x86/throws.h"
