#include "machine/link_vector.h"
MachineLink vm;
