#include "arena.h"
#include "kernel.h"

struct node {
    int key, found;
    struct node *left, *right;
};

static struct node *insert(struct node *root, int key) {
    struct node *node = take(sizeof *node);
    *node = (struct node){.key = key};
    if (!root) return node;
    struct node *at = root;
    while (true) {
        if (key < at->key) {
            if (!at->left) {
                at->left = node;
                return root;
            }
            at = at->left;
        } else {
            if (!at->right) {
                at->right = node;
                return root;
            }
            at = at->right;
        }
    }
}

static struct node *find(struct node *node, int key) {
    while (node && node->key != key) node = key < node->key ? node->left : node->right;
    return node;
}

static uint32_t checksum(const struct node *node) {
    if (!node) return 0;
    return 31 * checksum(node->left) + node->key * node->found + 17 * checksum(node->right);
}

int32_t run_round(void) {
    struct node *root = NULL;
    for (int i = 0; i < 1000; ++i) root = insert(root, i * i * 1597 % 4001);
    for (int i = 0; i < 12000; ++i) {
        struct node *node = find(root, i % 4001);
        if (node) ++node->found;
    }
    const uint32_t result = checksum(root);
    give_all_back();
    return result;
}
