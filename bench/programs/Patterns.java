/** Finds patterns such as "b(an|a)*s." in a text: each part matches, and asks the next to go on behind it. */
public class Patterns extends Kernel {
    abstract static class Part {
        Part next;

        /** Where a match of this part and all behind it ends that begins at `from`, or -1. */
        abstract int match(char[] text, int from);
    }

    static class End extends Part {
        int match(char[] text, int from) { return from; }
    }

    static class Single extends Part {
        private final char c;

        Single(char c) { this.c = c; }

        int match(char[] text, int from) {
            return from < text.length && text[from] == c ? next.match(text, from + 1) : -1;
        }
    }

    static class Any extends Part {
        int match(char[] text, int from) { return from < text.length ? next.match(text, from + 1) : -1; }
    }

    static class Choice extends Part {
        private final Part first, second;

        Choice(Part first, Part second) {
            this.first = first;
            this.second = second;
        }

        int match(char[] text, int from) {
            int end = first.match(text, from);
            return end >= 0 ? end : second.match(text, from);
        }
    }

    /** Any number of times; the last part of its body leads back to it. */
    static class Repeat extends Part {
        Part body;

        int match(char[] text, int from) {
            int end = body.match(text, from);
            return end >= 0 ? end : next.match(text, from);
        }
    }

    /** Reads a pattern from its end to its beginning, so that each part knows the next. */
    static class Reader {
        private final String pattern;
        private int at;

        Reader(String pattern) {
            this.pattern = pattern;
            at = pattern.length();
        }

        private boolean precedes(char c) { return at > 0 && pattern.charAt(at - 1) == c; }

        Part read(Part next) {
            Part part = next;
            while (at > 0 && !precedes('(')) {
                if (precedes('|')) {
                    at--;
                    return new Choice(read(next), part);
                }
                part = readOne(part);
            }
            return part;
        }

        private Part readOne(Part next) {
            char c = pattern.charAt(--at);
            if (c == '*') {
                Repeat repeat = new Repeat();
                repeat.next = next;
                repeat.body = readOne(repeat);
                return repeat;
            }
            if (c == ')') {
                Part group = read(next);
                at--;
                return group;
            }
            Part part = c == '.' ? (Part) new Any() : new Single(c);
            part.next = next;
            return part;
        }
    }

    private static final String[] PATTERNS = {
        "b(an|a)*s.", "a.*nas", "(a|b|s)(n|as)*aba", "n(a|.n)*b", "s.s.s"};
    private final char[] text = new char[500];

    Patterns() {
        for (int i = 0; i < text.length; i++) text[i] = "banas".charAt((i * i % 13 + i / 3) % 5);
    }

    int round() {
        int checksum = 0;
        for (int i = 0; i < PATTERNS.length; i++) {
            Part pattern = new Reader(PATTERNS[i]).read(new End());
            for (int from = 0; from < text.length; from++) {
                int end = pattern.match(text, from);
                if (end >= 0) checksum = 31 * checksum + from * end;
            }
        }
        return checksum;
    }

    public static void main(String[] args) { new Patterns().measure(args); }
}
