/** Quicksort with insertion sort for short pieces: loops with compares that nobody can foresee. */
public class Sorting extends Kernel {
    private static final int SIZE = 8000;
    private final int[] numbers = new int[SIZE];

    private static void sort(int[] a, int low, int high) {
        while (high - low > 12) {
            int pivot = a[(low + high) / 2];
            int i = low;
            int k = high;
            while (i <= k) {
                while (a[i] < pivot) i++;
                while (a[k] > pivot) k--;
                if (i <= k) {
                    int swapped = a[i];
                    a[i++] = a[k];
                    a[k--] = swapped;
                }
            }
            sort(a, low, k);
            low = i;
        }
        for (int i = low + 1; i <= high; i++) {
            int moving = a[i];
            int k = i;
            for (; k > low && a[k - 1] > moving; k--) a[k] = a[k - 1];
            a[k] = moving;
        }
    }

    int round() {
        int[] numbers = this.numbers;
        int random = 1;
        for (int i = 0; i < SIZE; i++) {
            random = random * 1103515245 + 12345;
            numbers[i] = random >> 8;
        }
        sort(numbers, 0, SIZE - 1);
        int checksum = 0;
        for (int i = 1; i < SIZE; i++) {
            if (numbers[i - 1] > numbers[i]) return -1;
            checksum = 31 * checksum + numbers[i];
        }
        return checksum;
    }

    public static void main(String[] args) { new Sorting().measure(args); }
}
