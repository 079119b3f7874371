#define _GNU_SOURCE
#include <pthread.h>

#include "kernel.h"

// A monitor is a mutex that its owner may take again.
struct account {
    pthread_mutex_t monitor;
    int balance;
};

static int balance(struct account *account) {
    pthread_mutex_lock(&account->monitor);
    const int result = account->balance;
    pthread_mutex_unlock(&account->monitor);
    return result;
}

static void deposit(struct account *account, int amount) {
    pthread_mutex_lock(&account->monitor);
    account->balance = balance(account) + amount;
    pthread_mutex_unlock(&account->monitor);
}

int32_t run_round(void) {
    struct account a = {PTHREAD_RECURSIVE_MUTEX_INITIALIZER_NP, 0}, b = a;
    for (int i = 0; i < 10000; ++i) {
        deposit(&a, i);
        pthread_mutex_lock(&b.monitor);
        b.balance ^= balance(&a);
        pthread_mutex_unlock(&b.monitor);
    }
    return balance(&b);
}
