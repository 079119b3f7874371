// The door of the code generator: machine code of the processor.
#pragma once

#include "x86/emit.h"
#include "x86/frame.h"
#include "x86/linkage.h"
#include "x86/moves.h"
#include "x86/sequences.h"
#include "x86/sp_map.h"
#include "x86/throws.h"
