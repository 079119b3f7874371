// The offsets that assembly uses; C++ holds each against its record.
#pragma once

// Gives assembly plain numbers for reaching into the machine's records, since it cannot read the
// C++ declarations. The prefix names the base address an offset counts from; a few macros are flag
// bits or values instead. When C++ includes the same text, the assertions at the end compare the
// numbers with the real layouts, so moving a checked field stops the build until its macro
// follows.
#define EE_EXCEPTION_PENDING 0x0C
#define EE_EXCEPTION 0x10
#define EE_ZONE_OPEN 0x18
#define EE_EXEC_MODE 0x3C
#define EE_LAST_FRAME 0x40
#define EE_LOCK_ID 0x48
#define EE_CACHE_ROOM 0x50
#define EE_CACHE_NEXT 0x54

#define MB_CLASS 0x00
#define MB_ACCESS 0x10
#define MB_ACCESS_STATIC 0x0008
#define MB_ACCESS_NATIVE 0x0100
#define MB_SLOT 0x14
#define MB_INVOKER 0x38
#define MB_ARGS_SIZE 0x3C
// A 16-bit field, the last of four from 0x3C on. A 4-byte read here would also take in the low
// half of CompiledCode.
#define MB_NEVER_COMPILE 0x42
#define MB_COMPILED_CODE 0x44
#define MB_CODE_INFO 0x48

#define CB_METHOD_TABLE 0x38
#define CB_INSTANCE_SIZE 0x3C
// Also 16 bits wide: the class flags follow directly at 0x60, so a wider read mixes the two.
#define CB_ACCESS 0x5E
#define CB_ACCESS_INTERFACE 0x0200
#define CB_FLAGS 0x60
#define CB_INTERFACES 0x68

#define OBJ_METHODS 0x00
#define OBJ_LOCK 0x04
#define OBJ_DATA 0x08
#define OBJ_ARRAY 0x02  // in the lock word, with 8 times the element type
// Type code 2 << 3 | 2 = 0x12. Compare it with the low byte of the lock word only, because the
// bits above hold the monitor's state.
#define OBJ_ARRAY_OF_REFERENCES 0x12

// From a registration record
#define REG_HELD_MONITORS (-12)
// Negative because the word lies before the record: in a HostFrame the record starts at 12, and 12
// - 8 = 4 is handler_esp.
#define REG_HANDLER_ESP (-8)
#define REG_EE (-4)
#define REG_NEXT 0
#define REG_HANDLER 4
#define REG_METHOD 8
#define REG_TRY_REGION 12

// From the value of ebp below a frame of the machine
#define HF_EBP 48
// Counted from ebp, not from the frame: 48 - 44 = 4 is handler_esp, as 48 - 40 = 8 is ee.
#define HF_EBP_HANDLER_ESP (-44)
#define HF_EBP_EE (-40)

// Exception context
#define CTX_X87_CONTROL 0x04
// The registers follow the x87 block, 4 + 4 + 0x78 = 0x80, in the order of ExceptionContext. The
// word at 0xA0 is cs, which is why eflags comes at 0xA4 and not right behind eip.
#define CTX_EDI 0x80
#define CTX_ESI 0x84
#define CTX_EAX 0x88
#define CTX_EBX 0x8C
#define CTX_ECX 0x90
#define CTX_EDX 0x94
#define CTX_EBP 0x98
#define CTX_EIP 0x9C
#define CTX_EFLAGS 0xA4
#define CTX_ESP 0xA8

// Masks all x87 exceptions, rounds to nearest and computes with 53-bit precision.
#define X87_CONTROL_WORD 0x027F

#ifdef __cplusplus
#include "machine/exception.h"

static_assert(EE_EXCEPTION_PENDING == offsetof(ExecEnv, exception_pending) &&
              EE_EXCEPTION == offsetof(ExecEnv, exception) && EE_ZONE_OPEN == offsetof(ExecEnv, zone_open) &&
              EE_EXEC_MODE == offsetof(ExecEnv, exec_mode) &&
              EE_LAST_FRAME == offsetof(ExecEnv, last_frame) && EE_LOCK_ID == offsetof(ExecEnv, lock_id) &&
              EE_CACHE_ROOM == offsetof(ExecEnv, cache_room) &&
              EE_CACHE_NEXT == offsetof(ExecEnv, cache_next));
static_assert(MB_ACCESS_STATIC == ACC_STATIC && MB_ACCESS_NATIVE == ACC_NATIVE);
// fb is the first member of methodblock, so offsets within fieldblock hold for a method block
// unchanged.
static_assert(MB_ACCESS == offsetof(methodblock, fb.access) && MB_SLOT == offsetof(methodblock, fb.u) &&
              MB_INVOKER == offsetof(methodblock, invoker) &&
              MB_ARGS_SIZE == offsetof(methodblock, args_size) &&
              MB_NEVER_COMPILE == offsetof(methodblock, never_compile) &&
              MB_COMPILED_CODE == offsetof(methodblock, CompiledCode) &&
              MB_CODE_INFO == offsetof(methodblock, code_info));
static_assert(CB_METHOD_TABLE == offsetof(ClassClass, cbMethodTable) &&
              CB_INSTANCE_SIZE == offsetof(ClassClass, instance_size) &&
              CB_FLAGS == offsetof(ClassClass, flags) && CB_INTERFACES == offsetof(ClassClass, interfaces));
static_assert(CB_ACCESS == offsetof(ClassClass, access) && CB_ACCESS_INTERFACE == ACC_INTERFACE);
static_assert(OBJ_LOCK == offsetof(Object, lock) && OBJ_DATA == OBJECT_HEADER && OBJ_ARRAY == LOCK_IS_ARRAY &&
              OBJ_ARRAY_OF_REFERENCES == array_low_byte(T_OBJECT));
static_assert(REG_HANDLER == offsetof(Registration, handler) && REG_METHOD == offsetof(Registration, mb) &&
              REG_TRY_REGION == offsetof(Registration, try_region) &&
              HOST_FRAME_REGISTRATION + REG_HANDLER_ESP == offsetof(HostFrame, handler_esp) &&
              HF_EBP == HOST_FRAME_EBP && HF_EBP + HF_EBP_HANDLER_ESP == offsetof(HostFrame, handler_esp) &&
              HF_EBP + HF_EBP_EE == offsetof(HostFrame, ee));
static_assert(CTX_X87_CONTROL == offsetof(ExceptionContext, x87_control) &&
              CTX_EDI == offsetof(ExceptionContext, edi) && CTX_ESI == offsetof(ExceptionContext, esi) &&
              CTX_EAX == offsetof(ExceptionContext, eax) && CTX_EBX == offsetof(ExceptionContext, ebx) &&
              CTX_ECX == offsetof(ExceptionContext, ecx) && CTX_EDX == offsetof(ExceptionContext, edx) &&
              CTX_EBP == offsetof(ExceptionContext, ebp) && CTX_EIP == offsetof(ExceptionContext, eip) &&
              CTX_EFLAGS == offsetof(ExceptionContext, eflags) && CTX_ESP == offsetof(ExceptionContext, esp));
#endif
