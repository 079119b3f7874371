// Each form of an instruction: bytes, listing, and how the system's disassembler reads it.

#include <unistd.h>

#include <algorithm>
#include <random>
#include <regex>
#include <sstream>
#include <vector>

#include "codegen_context.h"
#include "runtime/runtime.h"
#include "unit.h"

using ia_t = inst_attr *;

static const struct Row {
    const char *bytes;
    const char *text;  // 0: none; "": data
    int (*emit)(ia_t);
} rows[] = {
    // ---- addressing
    {"8B 45 00", "mov eax, [ebp+00h]", [](ia_t ia) { return _gen_move_gr_mm(ia, EAX, EBP, 0, 0, 0); }},
    {"8B 04 24", "mov eax, [esp]", [](ia_t ia) { return _gen_move_gr_mm(ia, EAX, ESP, 0, 0, 0); }},
    {"8B 44 24 08", "mov eax, [esp+08h]", [](ia_t ia) { return _gen_move_gr_mm(ia, EAX, ESP, 0, 0, 8); }},
    {"8B 9C 24 80 00 00 00", "mov ebx, [esp+00000080h]",
     [](ia_t ia) { return _gen_move_gr_mm(ia, EBX, ESP, 0, 0, 128); }},
    {"8B 4E 80", "mov ecx, [esi-80h]", [](ia_t ia) { return _gen_move_gr_mm(ia, ECX, ESI, 0, 0, -128); }},
    {"8B 8E 7F FF FF FF", "mov ecx, [esi-00000081h]",
     [](ia_t ia) { return _gen_move_gr_mm(ia, ECX, ESI, 0, 0, -129); }},
    {"8B 05 78 56 34 12", "mov eax, [12345678h]",
     [](ia_t ia) { return _gen_move_gr_mm(ia, EAX, 0x12345678, 0, 0, 0); }},
    {"8B 15 00 00 40 C0", "mov edx, [c0400000h]",
     [](ia_t ia) { return _gen_move_gr_mm(ia, EDX, 0xC0400000, 0, 0, 0); }},
    {"8B 04 8D 00 00 40 00", "mov eax, [ecx*4+00400000h]",
     [](ia_t ia) { return _gen_move_gr_mm(ia, EAX, 0x400000, ECX, 4, 0); }},
    {"8B 44 B5 00", "mov eax, [ebp+esi*4+00h]",
     [](ia_t ia) { return _gen_move_gr_mm(ia, EAX, EBP, ESI, 4, 0); }},
    {"8B 7C FC 08", "mov edi, [esp+edi*8+08h]",
     [](ia_t ia) { return _gen_move_gr_mm(ia, EDI, ESP, EDI, 8, 8); }},
    // ---- jumps and calls
    {"EB BE", "jmp short", [](ia_t ia) { return _gen_jcc(ia, JMP_UNCOND, TARGET_PATCHED_LATER, 1); }},
    {"E9 BE BA FE CA", "jmp", [](ia_t ia) { return _gen_jcc(ia, JMP_UNCOND, TARGET_PATCHED_LATER, 2); }},
    {"74 BE", "je short", [](ia_t ia) { return _gen_jcc(ia, JMP_EQ, TARGET_PATCHED_LATER, 1); }},
    {"0F 8C BE BA FE CA", "jlt", [](ia_t ia) { return _gen_jcc(ia, JMP_LT, TARGET_PATCHED_LATER, 2); }},
    {"FF E0", "jmp eax", [](ia_t ia) { return _gen_jmp_gr(ia, EAX); }},
    {"FF 24 85 00 00 40 00", "jmp [eax*4+00400000h]",
     [](ia_t ia) { return _gen_jmp_mem(ia, 0x400000, EAX, 4, 0); }},
    {"FF 63 10", "jmp [ebx+16]", [](ia_t ia) { return _gen_jmp_mreg(ia, EBX, 16); }},
    {"FF 50 44", "call [eax+68]", [](ia_t ia) { return _gen_call_mreg(ia, EAX, 0x44); }},
    {"FF 11", "call [ecx+0]", [](ia_t ia) { return _gen_call_mreg(ia, ECX, 0); }},
    {"FF 92 00 01 00 00", "call [edx+256]", [](ia_t ia) { return _gen_call_mreg(ia, EDX, 256); }},
    {"FF 15 00 00 40 C0", "call [c0400000h]", [](ia_t ia) { return _gen_call_through(ia, 0xC0400000); }},
    {"FF D1", "call ecx", [](ia_t ia) { return _gen_call_gr(ia, ECX); }},
    {"E8 BE BA FE CA", "call", [](ia_t ia) { return _gen_call(ia, TARGET_PATCHED_LATER); }},
    {"C3", "ret", [](ia_t ia) { return _gen_ret(ia); }},
    // ---- stack
    {"53", "push ebx", [](ia_t ia) { return _gen_push_gr(ia, EBX); }},
    {"5D", "pop ebp", [](ia_t ia) { return _gen_pop_gr(ia, EBP); }},
    {"6A 7F", "push 0000007fh", [](ia_t ia) { return _gen_push_i4(ia, 127); }},
    {"68 80 00 00 00", "push 00000080h", [](ia_t ia) { return _gen_push_i4(ia, 128); }},
    {"FF 74 24 0C", "push [esp+0ch]", [](ia_t ia) { return _gen_push_mem(ia, ESP, 12); }},
    {"FF 35 78 56 34 12", "push [12345678h]", [](ia_t ia) { return _gen_push_mem(ia, 0x12345678, 0); }},
    // ---- moves
    {"", nullptr, [](ia_t ia) { return _gen_move_gr_gr(ia, ESI, ESI); }},
    {"8B FC", "mov edi, esp", [](ia_t ia) { return _gen_move_gr_gr(ia, EDI, ESP); }},
    {"BA 00 00 00 00", "mov edx, 00000000h", [](ia_t ia) { return _gen_move_gr_i4(ia, EDX, 0); }},
    {"8A 4C 18 08", "mov cl, [eax+ebx*1+08h]",
     [](ia_t ia) { return _gen_move_gr_mm(ia, ECX, EAX, EBX, 1, 8); }},
    {"66 8B 4C 58 08", "mov cx, [eax+ebx*2+08h]",
     [](ia_t ia) { return _gen_move_gr_mm(ia, ECX, EAX, EBX, 2, 8); }},
    {"66 8B 03", "mov ax, [ebx]", [](ia_t ia) { return _gen_move_gr_mm(ia, EAX, EBX, 2, 0, 0); }},
    {"88 54 31 08", "mov byte ptr [ecx+esi*1+08h], dl",
     [](ia_t ia) { return _gen_move_mm_gr(ia, ECX, ESI, 1, 8, EDX, SZ_BYTE); }},
    {"66 89 2C 24", "mov word ptr [esp], bp",
     [](ia_t ia) { return _gen_move_mm_gr(ia, ESP, 0, 0, 0, EBP, SZ_WORD); }},
    {"89 35 78 56 34 12", "mov dword ptr [12345678h], esi",
     [](ia_t ia) { return _gen_move_mm_gr(ia, 0x12345678, 0, 0, 0, ESI, SZ_DWORD); }},
    {"C6 45 04 FF", "mov byte ptr [ebp+04h], ffh",
     [](ia_t ia) { return _gen_move_mm_i4(ia, EBP, 0, 0, 4, -1, SZ_BYTE); }},
    {"66 C7 44 24 04 2C 01", "mov word ptr [esp+04h], 012ch",
     [](ia_t ia) { return _gen_move_mm_i4(ia, ESP, 0, 0, 4, 300, SZ_WORD); }},
    {"C7 05 00 00 40 00 05 00 00 00", "mov dword ptr [00400000h], 00000005h",
     [](ia_t ia) { return _gen_move_mm_i4(ia, 0x400000, 0, 0, 0, 5, SZ_DWORD); }},
    {"0F B6 44 24 04", "movzx eax, [esp+04h]",
     [](ia_t ia) { return _gen_movzx_gr_mm(ia, EAX, ESP, 0, 0, 4, SZ_BYTE); }},
    {"0F B7 6C 48 08", "movzx ebp, [eax+ecx*2+08h]",
     [](ia_t ia) { return _gen_movzx_gr_mm(ia, EBP, EAX, ECX, 2, 8, SZ_WORD); }},
    {"0F BE 0D 00 00 40 00", "movsx ecx, [00400000h]",
     [](ia_t ia) { return _gen_movsx_gr_mm(ia, ECX, 0x400000, 0, 0, 0, SZ_BYTE); }},
    {"0F BF 17", "movsx edx, [edi]",
     [](ia_t ia) { return _gen_movsx_gr_mm(ia, EDX, EDI, 0, 0, 0, SZ_WORD); }},
    {"0F BE F3", "movsx esi, bl", [](ia_t ia) { return _gen_movsx_gr_gr(ia, ESI, EBX, SZ_BYTE); }},
    {"0F BF C7", "movsx eax, di", [](ia_t ia) { return _gen_movsx_gr_gr(ia, EAX, EDI, SZ_WORD); }},
    {"8D 64 24 10", "lea esp, [esp+10h]", [](ia_t ia) { return _gen_lea_gr_mm(ia, ESP, ESP, 0, 0, 16); }},
    {"8D 3C 8C", "lea edi, [esp+ecx*4]", [](ia_t ia) { return _gen_lea_gr_mm(ia, EDI, ESP, ECX, 4, 0); }},
    {"91", "xchg eax, ecx", [](ia_t ia) { return _gen_xchg_gr_gr(ia, EAX, ECX); }},
    {"95", "xchg ebp, eax", [](ia_t ia) { return _gen_xchg_gr_gr(ia, EBP, EAX); }},
    {"87 CA", "xchg ecx, edx", [](ia_t ia) { return _gen_xchg_gr_gr(ia, ECX, EDX); }},
    {"87 5C 24 04", "xchg ebx, [esp+04h]", [](ia_t ia) { return _gen_xchg_gr_mm(ia, EBX, ESP, 4); }},
    {"0F 94 C0", "sete al", [](ia_t ia) { return _gen_setcc(ia, EAX, JMP_EQ, SZ_BYTE); }},
    {"0F 9F F6", "setgt dh", [](ia_t ia) { return _gen_setcc(ia, EDX, JMP_GT, SZ_BYTEH); }},
    {"0F 4C C3", "cmovlt eax, ebx", [](ia_t ia) { return _gen_cmov_gr_gr(ia, JMP_LT, EAX, EBX); }},
    {"0F 45 4C 24 08", "cmovne ecx, [esp+08h]",
     [](ia_t ia) { return _gen_cmov_gr_mem(ia, JMP_NE, ECX, ESP, 0, 0, 8, SZ_DWORD); }},
    {"F0 0F B1 51 04", "cmpxchg [ecx+04h], edx",
     [](ia_t ia) { return _gen_lock_prefix(ia) + _gen_cmpxchg_mm_gr(ia, ECX, 0, 0, 4, EDX, SZ_DWORD); }},
    {"AA", "stosb", [](ia_t ia) { return _gen_stos(ia, 1); }},
    {"66 F3 AB", "rep stosw", [](ia_t ia) { return _gen_rep_stos(ia, 2); }},
    {"F3 A5", "rep movsd", [](ia_t ia) { return _gen_rep_movs(ia, 4); }},
    {"64 8B 1D 00 00 00 00", "mov ebx, fs:[0]", [](ia_t ia) { return _gen_move_gr_fs(ia, EBX, 0); }},
    {"64 89 1D 00 00 00 00", "mov fs:[0], ebx", [](ia_t ia) { return _gen_move_fs_gr(ia, EBX); }},
    {"64 89 25 00 00 00 00", "mov fs:[0], esp", [](ia_t ia) { return _gen_move_fs0_esp(ia); }},
    {"64 A1 00 00 00 00", "mov eax, fs:[0]", [](ia_t ia) { return _gen_move_eax_fs0(ia); }},
    {"64 A3 00 00 00 00", "mov fs:[0], eax", [](ia_t ia) { return _gen_move_fs0_eax(ia); }},
    // ---- arithmetic with an immediate
    {"83 C0 64", "add eax, 64h",
     [](ia_t ia) { return _gen_ARITHMETIC_gr_i4(ia, gen_add, EAX, 100, SZ_DWORD); }},
    {"05 E8 03 00 00", "add eax, 000003e8h",
     [](ia_t ia) { return _gen_ARITHMETIC_gr_i4(ia, gen_add, EAX, 1000, SZ_DWORD); }},
    {"04 05", "add al, 05h", [](ia_t ia) { return _gen_ARITHMETIC_gr_i4(ia, gen_add, EAX, 5, SZ_BYTE); }},
    {"81 F9 C8 00 00 00", "cmp ecx, 000000c8h", [](ia_t ia) { return _gen_cmp_gr_i4(ia, ECX, 200); }},
    {"83 C1 01", "add ecx, 01h",
     [](ia_t ia) { return _gen_ARITHMETIC_gr_i4(ia, gen_add, ECX, 1, SZ_DWORD); }},
    {"66 83 EE FF", "sub si, ffh",
     [](ia_t ia) { return _gen_ARITHMETIC_gr_i4(ia, gen_sub, ESI, -1, SZ_WORD); }},
    {"80 ED 01", "sub ch, 01h", [](ia_t ia) { return _gen_ARITHMETIC_gr_i4(ia, gen_sub, ECX, 1, SZ_BYTEH); }},
    {"83 D2 00", "adc edx, 00h",
     [](ia_t ia) { return _gen_ARITHMETIC_gr_i4(ia, gen_adc, EDX, 0, SZ_DWORD); }},
    {"81 DF 00 00 00 80", "sbb edi, 80000000h",
     [](ia_t ia) { return _gen_ARITHMETIC_gr_i4(ia, gen_sbb, EDI, INT32_MIN, SZ_DWORD); }},
    {"80 E4 0F", "and ah, 0fh",
     [](ia_t ia) { return _gen_ARITHMETIC_gr_i4(ia, gen_and, EAX, 15, SZ_BYTEH); }},
    {"66 81 CB 34 12", "or bx, 1234h",
     [](ia_t ia) { return _gen_ARITHMETIC_gr_i4(ia, gen_or, EBX, 0x1234, SZ_WORD); }},
    {"F7 C0 01 00 00 00", "test eax, 00000001h", [](ia_t ia) { return _gen_test_gr_i4(ia, EAX, 1); }},
    {"A9 00 00 00 80", "test eax, 80000000h", [](ia_t ia) { return _gen_test_gr_i4(ia, EAX, INT32_MIN); }},
    {"F6 C6 20", "test dh, 20h", [](ia_t ia) { return _gen_test_gr_i4(ia, EDX, 0x20, SZ_BYTEH); }},
    // ---- arithmetic with memory and registers
    {"83 44 24 08 01", "add dword ptr [esp+08h], 01h",
     [](ia_t ia) { return _gen_ARITHMETIC_mm_i4(ia, gen_add, ESP, 8, 1); }},
    {"80 45 00 FF", "add byte ptr [ebp+00h], ffh",
     [](ia_t ia) { return _gen_ARITHMETIC_xmm_i4(ia, gen_add, EBP, 0, 0, 0, -1, SZ_BYTE); }},
    {"66 81 03 2C 01", "add word ptr [ebx], 012ch",
     [](ia_t ia) { return _gen_ARITHMETIC_xmm_i4(ia, gen_add, EBX, 0, 0, 0, 300, SZ_WORD); }},
    {"83 3D 00 00 40 00 05", "cmp dword ptr [00400000h], 05h",
     [](ia_t ia) { return _gen_cmp_mm_i4(ia, 0x400000, 0, 5); }},
    {"80 7C 88 08 C8", "cmp byte ptr [eax+ecx*4+08h], c8h",
     [](ia_t ia) { return _gen_cmp_xmm_i4(ia, EAX, ECX, 4, 8, 200, SZ_BYTE); }},
    {"F7 40 04 02 00 00 00", "test dword ptr [eax+04h], 00000002h",
     [](ia_t ia) { return _gen_test_mm_i4(ia, EAX, 4, 2); }},
    {"3B A4 24 00 F0 FF FF", "cmp esp, [esp-00001000h]",
     [](ia_t ia) { return _gen_cmp_gr_mm(ia, ESP, ESP, -4096); }},
    {"02 64 24 04", "add ah, [esp+04h]",
     [](ia_t ia) { return _gen_ARITHMETIC_gr_xmm(ia, gen_add, AH, ESP, 0, 0, 4, SZ_BYTEH); }},
    {"33 1C B5 00 00 40 00", "xor ebx, [esi*4+00400000h]",
     [](ia_t ia) { return _gen_ARITHMETIC_gr_xmm(ia, gen_xor, EBX, 0x400000, ESI, 4, 0, SZ_DWORD); }},
    {"29 44 24 04", "sub dword ptr [esp+04h], eax",
     [](ia_t ia) { return _gen_ARITHMETIC_mm_gr(ia, gen_sub, ESP, 4, EAX); }},
    {"38 7D 00", "cmp byte ptr [ebp+00h], bh",
     [](ia_t ia) { return _gen_cmp_xmm_gr(ia, EBP, 0, 0, 0, BH, SZ_BYTE); }},
    {"66 09 08", "or word ptr [eax], cx",
     [](ia_t ia) { return _gen_ARITHMETIC_xmm_gr(ia, gen_or, EAX, 0, 0, 0, ECX, SZ_WORD); }},
    {"2B C3", "sub eax, ebx", [](ia_t ia) { return _gen_ARITHMETIC_gr_gr(ia, gen_sub, EAX, EBX, SZ_DWORD); }},
    {"12 EC", "adc ch, ah", [](ia_t ia) { return _gen_ARITHMETIC_gr_gr(ia, gen_adc, CH, AH, SZ_BYTEH); }},
    {"3B F7", "cmp esi, edi", [](ia_t ia) { return _gen_cmp_gr_gr(ia, ESI, EDI); }},
    {"39 54 24 04", "cmp dword ptr [esp+04h], edx", [](ia_t ia) { return _gen_cmp_mm_gr(ia, ESP, 4, EDX); }},
    {"85 C9", "test ecx, ecx", [](ia_t ia) { return _gen_test_gr_gr(ia, ECX, ECX); }},
    {"66 85 D2", "test dx, dx", [](ia_t ia) { return _gen_test_gr_gr(ia, EDX, EDX, SZ_WORD); }},
    // ---- one register, products, shifts
    {"F7 DA", "neg edx", [](ia_t ia) { return _gen_neg_gr(ia, EDX); }},
    {"F7 E1", "mul EAX, ecx", [](ia_t ia) { return _gen_mul_gr(ia, ECX); }},
    {"F7 EB", "imul EAX, ebx", [](ia_t ia) { return _gen_imul_gr(ia, EBX); }},
    {"F7 F6", "div eax, esi", [](ia_t ia) { return _gen_div_gr(ia, ESI); }},
    {"99 F7 F9", "idiv eax, ecx", [](ia_t ia) { return _gen_cdq(ia) + _gen_idiv_gr(ia, ECX); }},
    {"0F AF D8", "imul ebx, eax", [](ia_t ia) { return _gen_imul_gr_gr(ia, EBX, EAX); }},
    {"0F AF 5C 86 08", "imul ebx, [esi+eax*4+08h]",
     [](ia_t ia) { return _gen_imul_gr_xmm(ia, EBX, ESI, EAX, 4, 8); }},
    {"6B C9 0A", "imul ecx, ecx, 10", [](ia_t ia) { return _gen_imul_gr_gr_i4(ia, ECX, ECX, 10); }},
    {"69 EE 18 FC FF FF", "imul ebp, esi, -1000",
     [](ia_t ia) { return _gen_imul_gr_gr_i4(ia, EBP, ESI, -1000); }},
    {"D1 E0", "sal eax, 1", [](ia_t ia) { return _gen_SHIFT_gr_i4(ia, SHIFT_SAL, EAX, 1); }},
    {"C1 FA 1F", "sar edx, 31", [](ia_t ia) { return _gen_SHIFT_gr_i4(ia, SHIFT_SAR, EDX, 31); }},
    {"D3 EF", "shr edi, cl", [](ia_t ia) { return _gen_SHIFT_gr_cl(ia, SHIFT_SHR, EDI); }},
    {"0F A4 C2 05", "shld edx, eax, 5",
     [](ia_t ia) { return _gen_SHIFTD_gr_gr_i4(ia, SHIFT_SHLD, EDX, EAX, 5); }},
    {"", nullptr, [](ia_t ia) { return _gen_SHIFTD_gr_gr_i4(ia, SHIFT_SHLD, EDX, EAX, 0); }},
    {"0F AD D0", "shrd eax, edx, cl",
     [](ia_t ia) { return _gen_SHIFTD_gr_gr_cl(ia, SHIFT_SHRD, EAX, EDX, ECX); }},
    // ---- x87
    {"DC EB", "fsub ST(3), ST", [](ia_t ia) { return _gen_fsub_fr_fr(ia, 3, 0, false); }},
    {"DE EB", "fsubp ST(3), ST", [](ia_t ia) { return _gen_fsub_fr_fr(ia, 3, 0, true); }},
    {"D8 E3", "fsub ST, ST(3)", [](ia_t ia) { return _gen_fsub_fr_fr(ia, 0, 3, false); }},
    {"DE E1", "fsubrp ST(1), ST", [](ia_t ia) { return _gen_fsubr_fr_fr(ia, 1, 0, true); }},
    {"DE F2", "fdivrp ST(2), ST", [](ia_t ia) { return _gen_fdivr_fr_fr(ia, 2, 0, true); }},
    {"D8 FA", "fdivr ST, ST(2)", [](ia_t ia) { return _gen_fdivr_fr_fr(ia, 0, 2, false); }},
    {"DC FC", "fdiv ST(4), ST", [](ia_t ia) { return _gen_fdiv_fr_fr(ia, 4, 0, false); }},
    {"DE C1", "faddp ST(1), ST", [](ia_t ia) { return _gen_fadd_fr_fr(ia, 1, 0, true); }},
    {"D8 CF", "fmul ST, ST(7)", [](ia_t ia) { return _gen_fmul_fr_fr(ia, 0, 7, false); }},
    {"D9 CA D9 CD D9 CA", "fxch ST(2)", [](ia_t ia) { return _gen_fxch_fr_fr(ia, 2, 5); }},
    {"D9 CC", "fxch ST(4)", [](ia_t ia) { return _gen_fxch_fr_fr(ia, 0, 4); }},
    {"DD DB", "fstp ST(3)", [](ia_t ia) { return _gen_fmove_fr_fr(ia, 3, 0, true); }},
    {"DD D3", "fst ST(3)", [](ia_t ia) { return _gen_fmove_fr_fr(ia, 3, 0, false); }},
    {"D9 C3", "fld ST(3)", [](ia_t ia) { return _gen_fmove_fr_fr(ia, 0, 3, false); }},
    {"DD 44 24 08", "fld real8 ptr [esp+08h]", [](ia_t ia) { return _gen_FLD_mm(ia, ESP, 0, 0, 8, false); }},
    {"D9 5D 00", "fstp real4 ptr [ebp+00h]",
     [](ia_t ia) { return _gen_FST_mm(ia, EBP, 0, 0, 0, true, true); }},
    {"DD 54 C8 08", "fst real8 ptr [eax+ecx*8+08h]",
     [](ia_t ia) { return _gen_FST_mm(ia, EAX, ECX, 8, 8, false, false); }},
    {"DC 35 00 00 40 00", "fdiv real8 ptr [00400000h]",
     [](ia_t ia) { return _gen_FOP_fr_mm(ia, FOP_DIV, 0x400000, 0, 0, 0, SZ_QWORD); }},
    {"D8 6C 24 04", "fsubr real4 ptr [esp+04h]",
     [](ia_t ia) { return _gen_FOP_fr_mm(ia, FOP_SUBR, ESP, 0, 0, 4, SZ_DWORD); }},
    {"DB 04 24", "fild dword ptr [esp]", [](ia_t ia) { return _gen_fild_mm(ia, ESP, 0, 0, 0, SZ_DWORD); }},
    {"DF 6B 08", "fild qword ptr [ebx+08h]",
     [](ia_t ia) { return _gen_fild_mm(ia, EBX, 0, 0, 8, SZ_QWORD); }},
    {"DB 54 24 04", "fist dword ptr [esp+04h]",
     [](ia_t ia) { return _gen_FIST_mm(ia, ESP, 4, false, true); }},
    {"DB 5C 24 04", "fistp dword ptr [esp+04h]",
     [](ia_t ia) { return _gen_FIST_mm(ia, ESP, 4, true, true); }},
    {"DF 7C 24 04", "fistp qword ptr [esp+04h]",
     [](ia_t ia) { return _gen_FIST_mm(ia, ESP, 4, true, false); }},
    {"DB 4C 24 04", "fisttp dword ptr [esp+04h]", [](ia_t ia) { return _gen_FISTTP_mm(ia, ESP, 4, true); }},
    {"DD 4C 24 04", "fisttp qword ptr [esp+04h]", [](ia_t ia) { return _gen_FISTTP_mm(ia, ESP, 4, false); }},
    {"D9 E5", "fxam", _gen_fxam},
    {"DB E3", "fninit", _gen_fninit},
    {"D9 F5", "fprem1", _gen_fprem1},
    {"D9 F8", "fprem", [](ia_t ia) { return _gen_fprem(ia, 1, 0); }},
    {"D9 FC", "frndint", _gen_frndint},
    {"D9 FA", "fsqrt", _gen_fsqrt},
    {"D9 F2", "fptan", _gen_fptan},
    {"D9 FF", "fcos", _gen_fcos},
    {"D9 FE", "fsin", _gen_fsin},
    {"D9 E1", "fabs", _gen_fabs},
    {"D9 E0", "fchs", _gen_fchs},
    {"D9 F7", "fincstp", _gen_fincstp},
    {"D9 F6", "fdecstp", _gen_fdecstp},
    {"DD D8", "fstp ST(0)", _gen_fstp_st0},
    {"DF E0", "fnstsw ax", _gen_fnstsw_ax},
    {"D9 EE", "fldz", [](ia_t ia) { return _gen_fld_const(ia, 0); }},
    {"D9 E8", "fld1", [](ia_t ia) { return _gen_fld_const(ia, 1); }},
    {"DE D9", "fcompp", [](ia_t ia) { return _gen_fcompp(ia, 1, 0); }},
    {"DB F2", "fcomi ST, ST(2)", [](ia_t ia) { return _gen_fcomi_fr(ia, 2, 0); }},
    {"DF F1 DD D8", "fcomip ST, ST(1)", [](ia_t ia) { return _gen_fcomipp_fr(ia, 1, 0); }},
    {"9E", "sahf", _gen_sahf},
    {"D8 D3", "fcom ST(3)", [](ia_t ia) { return _gen_fcom_fr(ia, 3, 0); }},
    {"D8 D9", "fcomp ST(1)", [](ia_t ia) { return _gen_fcomp_fr(ia, 1, 0); }},
    // ---- data and padding
    {"7F 04 03 02 01", "", [](ia_t ia) { return _gen_raw_byte(ia, 0x7F) + _gen_raw_dword(ia, 0x01020304); }},
    {"8D A4 24 00 00 00 00 8D 80 00 00 00 00", "lea esp, [esp+00000000h]",
     [](ia_t ia) { return _gen_nop_padding(ia, 13); }},
    {"8D 64 24 00 90", "lea esp, [esp+00h]", [](ia_t ia) { return _gen_nop_padding(ia, 5); }},
    {"8D 24 24", "lea esp, [esp]", [](ia_t ia) { return _gen_nop_padding(ia, 3); }},
    {"8D 00", "lea eax, [eax]", [](ia_t ia) { return _gen_nop_padding(ia, 2); }},
};

static std::string hex(const uint8_t *from, const uint8_t *to) {
    std::string s;
    char byte[4];
    for (; from != to; ++from)
        std::snprintf(byte, sizeof byte, s.empty() ? "%02X" : " %02X", *from), s += byte;
    return s;
}

// Instruction texts of a listing, without padding, addresses and bytes.
static std::vector<std::string> instructions_of(const std::string &listing) {
    std::vector<std::string> result;
    std::istringstream lines(listing);
    for (std::string line; std::getline(lines, line);) {
        const size_t end = line.find(';');
        if (end == std::string::npos) continue;
        line.resize(end);
        line.erase(line.find_last_not_of(" \t") + 1);
        line.erase(0, line.find_first_not_of(' ') == std::string::npos ? 0 : line.find_first_not_of(' '));
        if (!line.empty()) result.push_back(line);
    }
    return result;
}

static void every_form_has_its_bytes_and_text() {
    codegen_context c;
    for (const Row &row : rows) {
        c.start_pass(1);
        row.emit(&c.ia);
        const int counted = c.ia.byte_count;
        c.start_pass(2);
        c.ia.md.current_sp_offset = -64;
        const int length = row.emit(&c.ia);
        const std::string found = hex(c.code, c.ia.CP);
        if (!CHECK(found == row.bytes)) std::fprintf(stderr, "    %s: %s\n", row.text, found.c_str());
        CHECK_CASE(length == c.ia.CP - c.code && length <= counted, row.bytes);

        const std::vector<std::string> texts = instructions_of(c.take_listing());
        const bool same =
            row.text && *row.text ? std::count(texts.begin(), texts.end(), row.text) : texts.empty();
        if (!CHECK(same))
            std::fprintf(stderr, "    %s: %s\n", row.text, texts.empty() ? "" : texts[0].c_str());
    }
}

// ================ The disassembler's reading

// A line of either listing in one notation, its immediate numbers apart.
struct Reading {
    std::string text;
    std::vector<std::pair<uint32_t, uint32_t>> numbers;  // value, mask of the digits shown
};

static Reading reading_of(std::string s) {
    static const struct {
        std::regex pattern;
        const char *replacement;
    } rules[] = {
        {std::regex("(mul|div) EAX, "), "$1 "},
        {std::regex("div eax, "), "div "},
        {std::regex("[ \t]+"), " "},
        {std::regex("\\+?eiz\\*1"), ""},
        {std::regex("\\b(DWORD|WORD|BYTE|QWORD|dword|word|byte|qword|real4|real8) (PTR|ptr) "), ""},
        {std::regex("(ds|es):(0x[0-9a-f]+)"), "[$2]"},
        {std::regex("fs:(0x0|\\[0\\])"), "fs"},
        {std::regex("^sal "), "shl "},
        {std::regex("^(j|set|cmov)([lg])t"), "$1$2"},
        {std::regex("^(j|set|cmov)nc"), "$1ae"},
        {std::regex("^(j|set|cmov)c\\b"), "$1b"},
        {std::regex("^imul ([a-z]+), ?\\1, ?"), "imul $1,"},
        {std::regex("^(jmp|call|j[a-z]+) (short|0x[0-9a-f]+|ofs_.*)$"), "$1"},
        {std::regex("^(rep )?(stos|movs)([bwd]$| .*)"), "$1$2"},
    };
    for (const auto &rule : rules) s = std::regex_replace(s, rule.pattern, rule.replacement);
    for (char &c : s) c = std::tolower(c);

    Reading r;
    static const std::regex number("(^|[^a-z0-9(*])(-?)(0x([0-9a-f]+)|([0-9a-f]+)h|([0-9]+))\\b");
    for (std::smatch m; std::regex_search(s, m, number); s = m.suffix()) {
        const bool is_hex = m[4].matched || m[5].matched;
        uint32_t value = std::stoul(m[4].matched   ? m[4]
                                    : m[5].matched ? m[5]
                                                   : m[6],
                                    nullptr, is_hex ? 16 : 10);
        r.text += std::string(m.prefix()) + std::string(m[1]);
        const size_t open = r.text.rfind('[');
        if (open != std::string::npos && r.text.find(']', open) == std::string::npos) {
            if (m[2].length()) value = -value;  // displacement: [ebp+0] is [ebp], -1 is +0xffffffff
            if (value)
                r.text += std::to_string(value);
            else if (r.text.back() == '+')
                r.text.pop_back();
        } else {
            const int digits = m[5].length();
            r.numbers.push_back(
                {m[2].length() ? -value : value, digits && digits < 8 ? (1u << 4 * digits) - 1 : ~0u});
        }
    }
    r.text += s;
    r.text.erase(std::remove(r.text.begin(), r.text.end(), ' '), r.text.end());
    const size_t comma = r.text.find(',');
    if (r.text.compare(0, 4, "xchg") == 0 && comma != std::string::npos) {  // operands in either order
        std::string a = r.text.substr(4, comma - 4), b = r.text.substr(comma + 1);
        r.text = "xchg" + std::min(a, b) + "," + std::max(a, b);
    }
    return r;
}

static bool reads_alike(const std::string &ours, const std::string &theirs) {
    const Reading a = reading_of(ours), b = reading_of(theirs);
    if (a.text != b.text || a.numbers.size() != b.numbers.size()) return false;
    for (size_t i = 0; i < a.numbers.size(); ++i)
        if ((a.numbers[i].first ^ b.numbers[i].first) & a.numbers[i].second) return false;
    return true;
}

static std::vector<std::string> disassemble(const uint8_t *from, const uint8_t *to) {
    char name[] = "/tmp/kestr_code_XXXXXX";
    const int fd = mkstemp(name);
    std::vector<std::string> result;
    if (fd < 0 || write(fd, from, to - from) != to - from) return result;
    close(fd);
    const std::string command =
        std::string("objdump -D -b binary -m i386 -M intel --no-show-raw-insn ") + name + " 2>&1";
    FILE *in = popen(command.c_str(), "r");
    for (char line[512]; std::fgets(line, sizeof line, in);) {
        const char *text = std::strchr(line, '\t');
        if (!text || !std::strchr(line, ':')) continue;
        std::string s(text + 1);
        s.resize(std::min(s.find('\n'), s.find_last_not_of(" \n") + 1));
        result.push_back(s);
    }
    pclose(in);
    unlink(name);
    return result;
}

// Random operands for the forms that most code consists of.
static void emit_random(inst_attr *ia, std::mt19937 &random) {
    const auto pick = [&](int n) { return int(random() % n); };
    const auto any_reg = [&] { return 1 + pick(8); };
    const auto no_esp = [&] {
        const int r = any_reg();
        return r == ESP ? int{EDI} : r;
    };
    static const int disps[] = {0, 1, -1, 4, 127, 128, -128, -129, 0x12345, -0x12345};
    static const int values[] = {0,    1,    -1,  2,   5,      127,        128,
                                 -128, -129, 255, 256, 0x7FFF, 0x12345678, INT32_MIN};
    const int scales[] = {0, 1, 2, 4, 8};
    const uint32_t base = pick(6) ? any_reg() : 0x08040000 + pick(1000);
    const int scale = scales[pick(5)], index = scale ? no_esp() : 0, disp = base > EDI ? 0 : disps[pick(10)];
    const int reg = no_esp(), other = no_esp(), value = values[pick(14)];
    const int size = pick(3) ? int{SZ_DWORD} : pick(2) ? int{SZ_WORD} : int{SZ_BYTE}, byte_reg = 1 + pick(4);
    const int sized_reg = size == SZ_BYTE ? byte_reg : reg;
    const int op = pick(10), immediate_op = op == gen_and && (value == 0 || value == -1) ? int{gen_or} : op;
    switch (pick(20)) {
        case 0:
            _gen_move_gr_mem(ia, sized_reg, base, index, scale, disp, size, SEG_NONE);
            break;
        case 1:
            _gen_move_mm_gr(ia, base, index, scale, disp, sized_reg, size);
            break;
        case 2:
            _gen_move_mm_i4(ia, base, index, scale, disp, value, size);
            break;
        case 3:
            _gen_ARITHMETIC_gr_gr(ia, op, sized_reg, size == SZ_BYTE ? 1 + pick(8) : other, size);
            break;
        case 4:
            _gen_ARITHMETIC_gr_i4(ia, immediate_op, sized_reg, value, size);
            break;
        case 5:
            _gen_ARITHMETIC_gr_xmm(ia, op, sized_reg, base, index, scale, disp, size);
            break;
        case 6:
            _gen_ARITHMETIC_xmm_gr(ia, op, base, index, scale, disp, sized_reg, size);
            break;
        case 7:
            _gen_ARITHMETIC_xmm_i4(ia, immediate_op, base, index, scale, disp, value, size);
            break;
        case 8:
            _gen_lea_gr_mm(ia, reg, base, index, scale, disp);
            break;
        case 9:
            _gen_movsx_gr_mm(ia, reg, base, index, scale, disp, 1 + pick(2));
            break;
        case 10:
            _gen_movzx_gr_mm(ia, reg, base, index, scale, disp, 1 + pick(2));
            break;
        case 11:
            _gen_cmov_gr_mem(ia, 2 + pick(14), reg, base, index, scale, disp, SZ_DWORD);
            break;
        case 12:
            _gen_cmov_gr_gr(ia, 2 + pick(14), reg, other);
            break;
        case 13:
            _gen_setcc(ia, byte_reg, 2 + pick(14), pick(2) ? SZ_BYTE : SZ_BYTEH);
            break;
        case 14:
            if (pick(2))
                _gen_imul_gr_gr_i4(ia, reg, reg, value);
            else
                _gen_imul_gr_xmm(ia, reg, base, index, scale, disp);
            break;
        case 15:
            _gen_SHIFT_gr_i4(ia, pick(3), reg, 1 + pick(31));
            break;
        case 16:
            _gen_SHIFTD_gr_gr_i4(ia, SHIFT_SHLD + pick(2), reg, other, 1 + pick(31));
            break;
        case 17:
            _gen_FOP_fr_mm(ia, pick(8), base, index, scale, disp, pick(2) ? SZ_DWORD : SZ_QWORD);
            break;
        case 18:
            _gen_FST_mm(ia, base, index, scale, disp, pick(2), pick(2));
            break;
        case 19:
            _gen_jcc(ia, 1 + pick(15), TARGET_PATCHED_LATER, 1 + pick(2));
            break;
    }
}

static void disassembler_reads_the_same() {
    codegen_context c;
    c.start_pass(2);
    c.ia.md.current_sp_offset = -64;
    for (const Row &row : rows)
        if (!row.text || *row.text) row.emit(&c.ia);  // data is no instruction
    _gen_fldcw_mem(&c.ia, 6);
    _gen_call_runtime(&c.ia, ofs_athrow);
    std::mt19937 random(7);
    for (int i = 0; i < 20000; ++i) emit_random(&c.ia, random);

    const std::vector<std::string> ours = instructions_of(c.take_listing());
    std::vector<std::string> theirs = disassemble(c.code, c.ia.CP);
    if (!CHECK(theirs.size() > 20000)) return;
    int differences = 0;
    size_t t = 0;
    for (const std::string &line : ours) {
        if (t == theirs.size()) break;
        std::string read = theirs[t++];
        if (read.compare(0, 5, "lock ") == 0) read.erase(0, 5);
        if (reads_alike(line, read)) continue;
        if (++differences <= 10)
            std::fprintf(stderr, "    %s read as %s (%s, %s)\n", line.c_str(), read.c_str(),
                         reading_of(line).text.c_str(), reading_of(read).text.c_str());
    }
    CHECK(differences == 0);
    CHECK(t == ours.size() && t == theirs.size());
}

// ================ What depends on the place

static void backward_jumps_are_short_up_to_128_bytes() {
    codegen_context c;
    c.start_pass(2);
    c.ia.CP += 0x1000;
    uint8_t *at = c.ia.CP;
    _gen_jcc(&c.ia, JMP_UNCOND, uintptr_t(at) + 2 - 128, 2);
    CHECK(hex(at, c.ia.CP) == "EB 80");
    at = c.ia.CP;
    _gen_jcc(&c.ia, JMP_UNCOND, uintptr_t(at) + 2 - 129, 2);
    CHECK(hex(at, c.ia.CP) == "E9 7C FF FF FF");
    at = c.ia.CP;
    _gen_jcc(&c.ia, JMP_NE, uintptr_t(at) + 2 - 129, 2);
    CHECK(hex(at, c.ia.CP) == "0F 85 7B FF FF FF");
}

static void esp_is_followed() {
    codegen_context c;
    c.start_pass(2);
    _gen_ARITHMETIC_gr_i4(&c.ia, gen_sub, ESP, 12, SZ_DWORD);
    _gen_push_gr(&c.ia, EAX);
    _gen_push_i4(&c.ia, 5);
    _gen_push_mem(&c.ia, ESP, 4);
    CHECK(c.ia.md.current_sp_offset == -24);
    _gen_pop_gr(&c.ia, EAX);
    _gen_ARITHMETIC_gr_i4(&c.ia, gen_add, ESP, 20, SZ_DWORD);
    CHECK(c.ia.md.current_sp_offset == 0);
}

static void registers_in_use_are_noted() {
    codegen_context c;
    c.start_pass(2);
    c.ia.md.USE_REGS = 0;
    _gen_move_gr_mm(&c.ia, EAX, EBX, ESI, 4, 0);
    CHECK(c.ia.md.USE_REGS == (RM_EAX | RM_EBX | RM_ESI));
    c.ia.md.USE_REGS = 0;
    _gen_setcc(&c.ia, EBX, JMP_EQ, SZ_BYTEH);
    _gen_cmp_gr_i4(&c.ia, EDI | REG_UNTRACKED, 1000);
    CHECK(c.ia.md.USE_REGS == RM_EBX);
}

static void alignment() {
    codegen_context c;
    c.start_pass(2);
    c.ia.CP += 3;
    CHECK(_gen_align(&c.ia, 0, 16) == 13 && uintptr_t(c.ia.CP) % 16 == 0);
    CHECK(_gen_align(&c.ia, 0, 16) == 0);
    CHECK(_gen_align(&c.ia, 10, 16) == 6);
}

int main() {
    every_form_has_its_bytes_and_text();
    disassembler_reads_the_same();
    backward_jumps_are_short_up_to_128_bytes();
    esp_is_followed();
    registers_in_use_are_noted();
    alignment();
    return finish();
}
