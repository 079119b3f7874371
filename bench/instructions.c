// Plug-in of the emulator: counts the instructions that a program executes and writes their number into a
// file,
//     qemu-i386 -plugin instructions.so,to=FILE PROGRAM
// The interface is declared here as far as it is used: not every system has its header.

#include <inttypes.h>
#include <stddef.h>
#include <stdio.h>
#include <string.h>

struct qemu_plugin_tb;  // a piece of translated code, which runs from its first instruction to its last
extern void qemu_plugin_register_vcpu_tb_trans_cb(uint64_t id, void (*)(uint64_t, struct qemu_plugin_tb *));
extern void qemu_plugin_register_vcpu_tb_exec_inline(struct qemu_plugin_tb *, int operation, void *,
                                                     uint64_t);
extern size_t qemu_plugin_tb_n_insns(const struct qemu_plugin_tb *);
extern void qemu_plugin_register_atexit_cb(uint64_t id, void (*)(uint64_t, void *), void *data);
enum { ADD };  // the only operation

int qemu_plugin_version = 1;
static uint64_t count;

static void translated(uint64_t id, struct qemu_plugin_tb *piece) {
    (void)id;
    qemu_plugin_register_vcpu_tb_exec_inline(piece, ADD, &count, qemu_plugin_tb_n_insns(piece));
}

static void ended(uint64_t id, void *file_name) {
    (void)id;
    FILE *file = fopen(file_name, "w");
    if (!file) return;
    fprintf(file, "%" PRIu64 "\n", count);
    fclose(file);
}

int qemu_plugin_install(uint64_t id, const void *info, int argc, char **argv) {
    (void)info;
    if (argc != 1 || strncmp(argv[0], "to=", 3)) return 1;
    qemu_plugin_register_vcpu_tb_trans_cb(id, translated);
    qemu_plugin_register_atexit_cb(id, ended, strdup(argv[0] + 3));
    return 0;
}
