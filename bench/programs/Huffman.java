/** Packs a text, with fewer bits for frequent characters, and unpacks it again. */
public class Huffman extends Kernel {
    static class Tree {
        final int weight, symbol;
        final Tree zero, one;

        Tree(int symbol, int weight) {
            this.symbol = symbol;
            this.weight = weight;
            zero = one = null;
        }

        Tree(Tree zero, Tree one) {
            this.zero = zero;
            this.one = one;
            symbol = -1;
            weight = zero.weight + one.weight;
        }

        boolean isLeaf() { return zero == null; }

        void fill(Code[] codes, int bits, int length) {
            if (isLeaf()) {
                codes[symbol] = new Code(bits, length);
                return;
            }
            zero.fill(codes, bits << 1, length + 1);
            one.fill(codes, bits << 1 | 1, length + 1);
        }
    }

    static class Code {
        final int bits, length;

        Code(int bits, int length) {
            this.bits = bits;
            this.length = length;
        }
    }

    static class BitWriter {
        private byte[] bytes = new byte[64];
        private int size, pending, free = 8;

        void write(Code code) {
            for (int i = code.length - 1; i >= 0; i--) writeBit(code.bits >> i & 1);
        }

        private void writeBit(int bit) {
            pending = pending << 1 | bit;
            if (--free == 0) flush();
        }

        private void flush() {
            if (size == bytes.length) {
                byte[] more = new byte[2 * size];
                System.arraycopy(bytes, 0, more, 0, size);
                bytes = more;
            }
            bytes[size++] = (byte) pending;
            pending = 0;
            free = 8;
        }

        byte[] finish() {
            while (free < 8) writeBit(0);
            return bytes;
        }
    }

    static class BitReader {
        private final byte[] bytes;
        private int next;

        BitReader(byte[] bytes) { this.bytes = bytes; }

        int read() {
            int bit = bytes[next >> 3] >> (7 - (next & 7)) & 1;
            next++;
            return bit;
        }
    }

    private static Tree build(int[] counts) {
        Tree[] trees = new Tree[counts.length];
        int n = 0;
        for (int i = 0; i < counts.length; i++) {
            if (counts[i] > 0) n = insert(trees, n, new Tree(i, counts[i]));
        }
        while (n > 1) {
            Tree last = trees[--n];
            n = insert(trees, n - 1, new Tree(last, trees[n - 1]));
        }
        return trees[0];
    }

    /** The lightest tree comes last. */
    private static int insert(Tree[] trees, int n, Tree tree) {
        int i = n;
        for (; i > 0 && trees[i - 1].weight < tree.weight; i--) trees[i] = trees[i - 1];
        trees[i] = tree;
        return n + 1;
    }

    private final byte[] text = new byte[6000];

    Huffman() {
        for (int i = 0; i < text.length; i++) text[i] = (byte) (' ' + i * i % 97 * (i % 7) / 8);
    }

    int round() {
        int[] counts = new int[128];
        for (int i = 0; i < text.length; i++) counts[text[i]]++;
        Tree tree = build(counts);
        Code[] codes = new Code[counts.length];
        tree.fill(codes, 0, 0);

        BitWriter writer = new BitWriter();
        for (int i = 0; i < text.length; i++) writer.write(codes[text[i]]);
        byte[] packed = writer.finish();

        BitReader reader = new BitReader(packed);
        int checksum = writer.size;
        for (int i = 0; i < text.length; i++) {
            Tree at = tree;
            while (!at.isLeaf()) at = reader.read() == 0 ? at.zero : at.one;
            if (at.symbol != text[i]) return -1;
            checksum = 31 * checksum + packed[i % writer.size];
        }
        return checksum;
    }

    public static void main(String[] args) { new Huffman().measure(args); }
}
