/** Packs a text by numbering the phrases that it repeats, and unpacks it again. */
public class Phrases extends Kernel {
    abstract static class Output {
        int size;

        abstract void write(int value);
    }

    static class Codes extends Output {
        short[] codes = new short[256];

        void write(int value) {
            if (size == codes.length) {
                short[] more = new short[2 * size];
                System.arraycopy(codes, 0, more, 0, size);
                codes = more;
            }
            codes[size++] = (short) value;
        }
    }

    static class Text extends Output {
        final byte[] bytes = new byte[LENGTH];

        void write(int value) { bytes[size++] = (byte) value; }
    }

    /** A phrase is a shorter one and a last character; the first 256 are the characters. */
    static class Dictionary {
        static final int LIMIT = 2048;
        private final short[] prefixes = new short[LIMIT];
        private final byte[] last = new byte[LIMIT];
        private final short[] places = new short[2 * LIMIT];  // a hash table of phrases
        int size = 256;

        private int place(int prefix, int c) {
            int place = (prefix * 31 ^ c * 167) & places.length - 1;
            while (places[place] != 0) {
                int phrase = places[place];
                if (prefixes[phrase] == prefix && last[phrase] == c) break;
                place = place + 1 & places.length - 1;
            }
            return place;
        }

        /** Or 0. */
        int find(int prefix, int c) { return places[place(prefix, c)]; }

        void add(int prefix, int c) {
            if (size == LIMIT) return;
            places[place(prefix, c)] = (short) size;
            append(prefix, c);
        }

        void append(int prefix, int c) {
            if (size == LIMIT) return;
            prefixes[size] = (short) prefix;
            last[size++] = (byte) c;
        }

        int first(int phrase) {
            while (phrase >= 256) phrase = prefixes[phrase];
            return phrase;
        }

        void write(int phrase, Output to) {
            if (phrase >= 256) write(prefixes[phrase], to);
            to.write(phrase >= 256 ? last[phrase] : phrase);
        }
    }

    private static void pack(byte[] text, Output to) {
        Dictionary dictionary = new Dictionary();
        int phrase = text[0];
        for (int i = 1; i < text.length; i++) {
            int longer = dictionary.find(phrase, text[i]);
            if (longer == 0) {
                to.write(phrase);
                dictionary.add(phrase, text[i]);
                longer = text[i];
            }
            phrase = longer;
        }
        to.write(phrase);
    }

    private static void unpack(short[] codes, int size, Output to) {
        Dictionary dictionary = new Dictionary();
        int before = codes[0];
        dictionary.write(before, to);
        for (int i = 1; i < size; i++) {
            int phrase = codes[i];
            dictionary.append(before, dictionary.first(phrase < dictionary.size ? phrase : before));
            dictionary.write(phrase, to);
            before = phrase;
        }
    }

    static final int LENGTH = 8000;
    private final byte[] text = new byte[LENGTH];

    Phrases() {
        for (int i = 0; i < LENGTH; i++) text[i] = (byte) ('a' + (i % 23 * (i / 100 % 7) + i / 31) % 19);
    }

    int round() {
        Codes codes = new Codes();
        pack(text, codes);
        Text unpacked = new Text();
        unpack(codes.codes, codes.size, unpacked);
        int checksum = codes.size;
        for (int i = 0; i < LENGTH; i++) {
            if (unpacked.bytes[i] != text[i]) return -1;
        }
        for (int i = 0; i < codes.size; i++) checksum = 31 * checksum + codes.codes[i];
        return checksum;
    }

    public static void main(String[] args) { new Phrases().measure(args); }
}
