/** A reader of numbers in a try region; one text in fifty is malformed, found two calls below the handler. */
public class Throws extends Kernel {
    static class Malformed extends Exception {
        final int place;

        Malformed(int place) { this.place = place; }
    }

    private final char[][] texts = new char[500][];

    Throws() {
        for (int i = 0; i < texts.length; i++) {
            texts[i] = String.valueOf(i * 104729).toCharArray();
            if (i % 50 == 49) texts[i][i % texts[i].length] = '?';
        }
    }

    private static int digit(char[] text, int i) throws Malformed {
        char c = text[i];
        if (c < '0' || c > '9') throw new Malformed(i);
        return c - '0';
    }

    private static int number(char[] text) throws Malformed {
        int number = 0;
        for (int i = 0; i < text.length; i++) number = 10 * number + digit(text, i);
        return number;
    }

    int round() {
        int checksum = 0;
        for (int i = 0; i < 10 * texts.length; i++) {
            try {
                checksum += number(texts[i % texts.length]);
            } catch (Malformed malformed) {
                checksum = 31 * checksum + malformed.place;
            }
        }
        return checksum;
    }

    public static void main(String[] args) { new Throws().measure(args); }
}
