#include "kernel.h"

enum { SIZE = 8000 };
static int numbers[SIZE];

static void sort(int *a, int low, int high) {
    while (high - low > 12) {
        const int pivot = a[(low + high) / 2];
        int i = low, k = high;
        while (i <= k) {
            while (a[i] < pivot) ++i;
            while (a[k] > pivot) --k;
            if (i <= k) {
                const int swapped = a[i];
                a[i++] = a[k];
                a[k--] = swapped;
            }
        }
        sort(a, low, k);
        low = i;
    }
    for (int i = low + 1; i <= high; ++i) {
        const int moving = a[i];
        int k = i;
        for (; k > low && a[k - 1] > moving; --k) a[k] = a[k - 1];
        a[k] = moving;
    }
}

int32_t run_round(void) {
    uint32_t random = 1;
    for (int i = 0; i < SIZE; ++i) {
        random = random * 1103515245 + 12345;
        numbers[i] = (int32_t)random >> 8;
    }
    sort(numbers, 0, SIZE - 1);
    uint32_t checksum = 0;
    for (int i = 1; i < SIZE; ++i) {
        if (numbers[i - 1] > numbers[i]) return -1;
        checksum = 31 * checksum + numbers[i];
    }
    return checksum;
}
