// run:
// run: VORL_COMPILEOPT=NPRIVATIZE
// run: VORL_COMPILEOPT=NLOOPVERSIONING
// Loops over strings: indexes that leave them, strings that change or are not there, and parts of longer ones.
public class Texts {
    static int seen;

    interface Walk { int over(String s, String t, int from, int to); }

    static class Whole implements Walk {
        public int over(String s, String t, int from, int to) {
            int sum = 0;
            for (int i = 0; i < s.length(); i++) sum = 31 * sum + s.charAt(i);
            return sum;
        }
    }
    static class Part implements Walk {
        public int over(String s, String t, int from, int to) {
            int sum = s.length();
            for (int i = from; i < to; i++) { sum = 31 * sum + s.charAt(i); seen = i; }
            return sum;
        }
    }
    static class Backward implements Walk {
        public int over(String s, String t, int from, int to) {
            int sum = 0;
            for (int i = s.length() - 1; i >= from; i--) { sum = 31 * sum + s.charAt(i); seen = i; }
            return sum;
        }
    }
    // The string may be null: then only the first round fails
    static class Unknown implements Walk {
        public int over(String s, String t, int from, int to) {
            int sum = 0;
            for (int i = from; i < to; i++) { seen = i; sum = 31 * sum + s.charAt(i); }
            return sum;
        }
    }
    static class Aside implements Walk {
        public int over(String s, String t, int from, int to) {
            int sum = t.length();
            for (int i = 0; i < t.length(); i++) {
                if (t.charAt(i) == 'x') sum += s.charAt(i);
                sum += t.charAt(i);
                seen = i;
            }
            return sum;
        }
    }
    // Another string takes its place
    static class Exchanged implements Walk {
        public int over(String s, String t, int from, int to) {
            int sum = s.length();
            for (int i = 0; i < to; i++) {
                sum = 31 * sum + s.charAt(i) + s.length();
                if (i == from) s = t;
                seen = i;
            }
            return sum;
        }
    }
    static class Nested implements Walk {
        public int over(String s, String t, int from, int to) {
            int n = 0;
            for (int i = 0; i + t.length() <= s.length(); i++) {
                int k = 0;
                while (k < t.length() && s.charAt(i + k) == t.charAt(k)) k++;
                if (k == t.length()) n++;
                else n += 100 * (s.charAt(i + k) - t.charAt(k));
            }
            return n;
        }
    }
    static class EachWord implements Walk {
        public int over(String s, String t, int from, int to) {
            String[] words = {s, t, s + t, "", "caf\u00e9"};
            int sum = 0;
            for (int w = 0; w < words.length; w++) {
                String word = words[w];
                for (int i = 0, k = word.length() - 1; i < k; i++, k--)
                    sum = 7 * sum + (word.charAt(i) == word.charAt(k) ? 1 : word.charAt(i) - word.charAt(k));
                for (int i = 1; i < words[w].length(); i++) sum += words[w].charAt(i - 1) * i;
            }
            return sum;
        }
    }
    // Tests that only look like those of a bounds check
    static class Ranges implements Walk {
        public int over(String s, String t, int from, int to) {
            int sum = 0;
            for (int i = from; i < to; i++) {
                if (i < 0 || i >= s.length()) sum--;
                else sum += s.charAt(i);
                if (i >= 0 && i < t.length()) sum += 3 * t.charAt(i);
                if (i < 0) sum += 5;
                seen = i;
            }
            return sum;
        }
    }
    static class Thrown implements Walk {
        public int over(String s, String t, int from, int to) {
            int[] a = new int[s.length()];
            int limit = t.length(), sum = 0;
            for (int i = from; ; i++) {
                if (i >= limit) throw new IllegalArgumentException("limit " + sum);
                if (i > to) throw new IllegalStateException();
                sum += a[i] + i;
                seen = i;
            }
        }
    }
    static class Caught implements Walk {
        public int over(String s, String t, int from, int to) {
            int sum = t.length();
            for (int i = from; i < to; i++) {
                try {
                    sum = 31 * sum + s.charAt(i) + t.charAt(i - 1);
                    seen = i;
                } catch (StringIndexOutOfBoundsException e) {
                    sum += 17 * i;
                }
            }
            return sum;
        }
    }
    static class Built implements Walk {
        public int over(String s, String t, int from, int to) {
            StringBuffer b = new StringBuffer();
            for (int i = s.length() - 1; i >= 0; i--) b.append(s.charAt(i));
            String r = b.toString().substring(Math.min(1, s.length()));
            int sum = 0;
            for (int i = 0; i < r.length(); i++) {
                String rest = r.substring(i);
                sum = 31 * sum + rest.charAt(0) + rest.length();
            }
            return sum;
        }
    }
    static class Far implements Walk {
        public int over(String s, String t, int from, int to) {
            int sum = s.length();
            for (int i = Integer.MAX_VALUE - 2, k = 0; k < 5; i++, k++) {
                seen = k;
                if (i + 1 < s.length()) sum += s.charAt(i + 1);
            }
            return sum;
        }
    }

    static String outcome(Walk walk, String s, String t, int from, int to) {
        seen = -9;
        String result;
        try {
            result = "" + walk.over(s, t, from, to);
        } catch (RuntimeException e) {
            result = e.toString();
        }
        return result + " at " + seen;
    }

    // A negative index is told before anybody looks for the array or the string.
    static int element(int i, int[] a) {
        return i < 0 || i >= a.length ? -1 : a[i];
    }

    static int character(int i, String s) {
        return i < 0 || i >= s.length() ? -1 : s.charAt(i);
    }

    // Who leaves at the first test finds the limit as it was.
    static int limit(int i, String s) {
        int n = 2 * s.length();
        if (i < 0 || i >= (n = s.length())) return n;
        return -n;
    }

    // What stands between both tests is done for no negative index.
    static int between(int i, int[] a) {
        int length = a.length, seen = 0;
        if (i >= 0) {
            seen = length * 3;
            if (i < a.length) return a[i] + seen;
        }
        return -seen;
    }

    static int loadBetween(int i, int[] a) {
        int length = a.length;
        int[] own = new int[30];
        own[length] = 4;
        if (i < 30)
            if (i >= 0) {
                int x = own[i];
                if (i < a.length) return a[i] + x;
            }
        return -1;
    }

    static void outside() {
        int[] a = {5, 6, 7};
        int[] indexes = {Integer.MIN_VALUE, -500000000, -100000, -1, 0, 2, 3};
        for (int i = 0; i < indexes.length; i++)
            System.out.print(between(indexes[i], a) + " " + loadBetween(indexes[i], a) + " ");
        System.out.println(limit(-1, "xyz") + " " + limit(1, "xyz") + " " + limit(3, "xyz"));
        for (int i = -2; i < 5; i++) System.out.print(element(i, a) + " " + character(i, "xyz") + " ");
        System.out.println(element(Integer.MIN_VALUE, a) + " " + element(-1, null) + " " + character(-1, null));
        try {
            element(0, null);
        } catch (NullPointerException e) {
            System.out.println("no array");
        }
        try {
            character(0, null);
        } catch (NullPointerException e) {
            System.out.println("no string");
        }
    }

    public static void main(String[] args) {
        outside();
        Walk[] walks = {
            new Whole(), new Part(), new Backward(), new Unknown(), new Aside(), new Exchanged(), new Nested(),
            new EachWord(), new Ranges(), new Thrown(), new Caught(), new Built(), new Far()};
        String long_ = "the quick brown fox jumps over the lazy dog";
        String[] strings = {
            "", "a", "abcabxabcabcab", long_.substring(4, 9), long_.substring(40), "\uffff\u0000\u00e9xx", "ab", null};
        int[][] ranges = {{0, 0}, {0, 3}, {1, 5}, {-1, 2}, {3, 1}, {2, 100}, {Integer.MIN_VALUE, -2147483646}, {5, 5}};
        for (int w = 0; w < walks.length; w++) {
            int hash = 0;
            for (int i = 0; i < strings.length; i++)
                for (int k = 0; k < strings.length; k++)
                    for (int r = 0; r < ranges.length; r++) {
                        String line = outcome(walks[w], strings[i], strings[k], ranges[r][0], ranges[r][1]);
                        hash = 31 * hash + line.hashCode();
                        if ((i * 64 + k * 8 + r) % 37 == 0) System.out.println(line);
                    }
            System.out.println(walks[w].getClass().getName() + " " + hash);
        }
    }
}
