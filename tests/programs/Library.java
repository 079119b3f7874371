import java.util.*;

/** The class library against what the language's documents say of it. */
public class Library {
    private static void strings() {
        String s = "xhello, worldx".substring(1, 13);  // shares its characters
        Check.equal("hash", s.hashCode(), -640608884);
        Check.equal("empty hash", "".hashCode(), 0);
        Check.that("equals", s.equals("hello, world") && !s.equals("hello, worle") && !s.equals(null) && s.equalsIgnoreCase("HELLO, World"));
        Check.that("intern", s.intern() == "hello, world" && s != "hello, world");
        Check.equal("order", "abc".compareTo("abd") + " " + "abc".compareTo("ab") + " " + "".compareTo(""), "-1 1 0");
        Check.equal("indexes", s.indexOf('o') + " " + s.indexOf('o', 5) + " " + s.lastIndexOf('o') + " " + s.lastIndexOf('o', 7) + " " + s.indexOf('x'), "4 8 8 4 -1");
        Check.equal("indexes of texts", s.indexOf("o") + " " + s.indexOf("wor", 8) + " " + s.lastIndexOf("l") + " " + s.lastIndexOf("hello", -1) + " " + s.indexOf(""), "4 -1 10 -1 0");
        String part = "--abcabcab".substring(2);
        Check.equal("texts in a part", part.indexOf("abc", 1) + " " + part.indexOf("cab", 4) + " " + part.indexOf("a", Integer.MIN_VALUE) + " " + part.indexOf("b", Integer.MAX_VALUE) + " " + part.indexOf("abcabcabc") + " " + part.indexOf("", 8) + " " + part.indexOf("", 9), "3 5 0 -1 -1 8 -1");
        Check.that("regions", s.startsWith("ello", 1) && !s.startsWith("hello", -1) && s.endsWith("") && !"a".endsWith("ba")
                && s.regionMatches(true, 7, "My WORLD", 3, 5) && !s.regionMatches(7, "world", 0, 6)
                && part.regionMatches(Integer.MAX_VALUE, s, 0, Integer.MIN_VALUE));
        Check.equal("trim", " \t a b \n".trim() + "|" + "  ".trim(), "a b|");
        Check.equal("replace", s.replace('l', 'L'), "heLLo, worLd");
        Check.equal("case", "aZ\u00E9\u00D7".toUpperCase() + "Aa\u00C9\u00F7".toLowerCase(), "AZ\u00C9\u00D7aa\u00E9\u00F7");
        Check.equal("bytes", "a\u00E9\u20AC".getBytes().length, 6);
        Check.equal("from bytes", new String("a\u00E9\u20AC".getBytes()), "a\u00E9\u20AC");
        Check.equal("null", "" + null + 'c' + 1L + 1.5f + true, "nullc11.5true");

        for (int i = 0; i < 7; i++) {
            try {
                Object o = i == 0 ? "abc".substring(2, 1) : i == 1 ? "abc".substring(4) : i == 2 ? "" + "abc".charAt(3)
                           : i == 3 ? new String(new char[3], 2, 2) : i == 4 ? "" + new StringBuffer("ab").charAt(2)
                           : i == 5 ? new StringBuffer("ab").insert(3, "x").toString() : new StringBuffer("ab").toString().substring(-1);
                Check.that("no exception in case " + i, false);
            } catch (StringIndexOutOfBoundsException e) {
                Check.that("message", e.getMessage().startsWith("String index out of range: "));
            }
        }
    }

    private static void buffers() {
        StringBuffer b = new StringBuffer();
        Check.equal("capacity", b.capacity() + new StringBuffer("abc").capacity(), 35);
        b.append("12345678901234567");
        Check.equal("grown capacity", b.capacity(), 34);
        b.setLength(3);
        b.insert(0, 'x').insert(4, 2.5).append((Object) null).append(new char[] {'a', 'b', 'c'}, 1, 2);
        Check.equal("text", b.toString(), "x1232.5nullbc");
        String before = b.toString();
        b.reverse().setCharAt(0, 'C');
        Check.equal("reversed", b.toString(), "Cbllun5.2321x");
        Check.equal("a string keeps its text", before, "x1232.5nullbc");
        b.setLength(14);
        Check.equal("filled up", b.charAt(13), 0);
        int capacity = b.capacity();
        try {
            b.append(new char[3], 1, Integer.MAX_VALUE);  // needs no memory to be wrong
            Check.that("appended what is not there", false);
        } catch (ArrayIndexOutOfBoundsException e) {
            Check.equal("unchanged", b.length() + b.capacity(), 14 + capacity);
        }

        // Strings share a buffer's characters: each change in turn, between two of them.
        String expected = "";
        for (int i = 0; i < 300; i++) {
            String whole = b.toString();
            b.append((char) ('a' + i % 26));
            String longer = b.toString();
            switch (i % 9) {
                case 0: b.setCharAt(b.length() / 2, '#'); break;
                case 1: b.insert(i % b.length(), "<->"); break;
                case 2: b.reverse(); break;
                case 3: b.setLength(b.length() - 1); b.append('!'); break;
                case 4: b.setLength(whole.length() / 2); b.append(whole); break;
                case 5: b.append(longer.substring(1, 3)).append(i); break;
                case 6: b.setCharAt(b.length() - 1, '$'); break;
                case 7: if (b.length() > 200) b.setLength(0); b.append(new char[i]); b.setLength(b.length() - i); break;
                default: new StringBuffer(longer).append("other").setCharAt(0, '?');
            }
            if (i > 0) Check.that("shared text " + i, whole.equals(expected) && longer.equals(expected + (char) ('a' + i % 26)));
            expected = new String(b.toString().toCharArray());
        }
    }

    private static void numbers() {
        Check.equal("hashes", new Double(2.5).hashCode() + " " + new Double(-0.1).hashCode() + " " + new Long(-5000000000L).hashCode() + " "
                + Boolean.TRUE.hashCode() + " " + new Character('a').hashCode() + " " + new Float(1f).hashCode(), "1074003968 639631363 705032702 1231 97 1065353216");
        Check.that("NaN equals itself, -0 is not 0", new Double(Double.NaN).equals(new Double(0 / 0.0)) && !new Float(0f).equals(new Float(-0f)));
        Check.equal("round", Math.round(-2.5) + " " + Math.round(2.5f) + " " + Math.round(Double.NaN) + " " + Math.round(1e30) + " " + Math.round(-1e30f), "-2 3 0 9223372036854775807 -2147483648");
        Check.equal("rint", Math.rint(2.5) + " " + Math.rint(-3.5) + " " + Math.rint(-0.2), "2.0 -4.0 -0.0");
        Check.equal("least and largest", Math.min(0.0, -0.0) + " " + Math.max(-0.0f, 0.0f) + " " + Math.min(Double.NaN, 1) + " " + Math.abs(-0.0) + " " + Math.abs(Integer.MIN_VALUE), "-0.0 0.0 NaN 0.0 -2147483648");
        Check.equal("remainder", Math.IEEEremainder(5, 3) + " " + Math.pow(1, Double.POSITIVE_INFINITY) + " " + Math.pow(Double.NaN, 0), "-1.0 NaN 1.0");
        Check.equal("digits", Character.digit('z', 36) + " " + Character.digit('9', 8) + " " + Character.forDigit(11, 16) + Character.digit('1', 37), "35 -1 b-1");

        Check.equal("decoded", Integer.decode("-0x1F") + " " + Integer.decode("#ff") + " " + Integer.decode("-017") + " " + Integer.decode("0") + " " + Short.decode("-32768") + " " + Byte.decode("0X7f"), "-31 255 -15 0 -32768 127");
        String[] bad = {"0x80000000", "--1", "0x-1", "08", "0x", ""};
        for (int i = 0; i < bad.length; i++) {
            try {
                Check.that("no exception for \"" + bad[i] + "\" but " + Integer.decode(bad[i]), false);
            } catch (NumberFormatException e) {
            }
        }

        // How many of the first 256 characters are of each kind, and the sum of their codes.
        int[] count = new int[10];
        int[] sum = new int[10];
        for (char c = 0; c < 256; c++) {
            boolean[] is = {Character.isLetter(c), Character.isDigit(c), Character.isUpperCase(c), Character.isLowerCase(c),
                            Character.isWhitespace(c), Character.isSpace(c),
                            Character.isSpaceChar(c), Character.isISOControl(c), Character.isJavaIdentifierStart(c), Character.isJavaIdentifierPart(c)};
            for (int i = 0; i < is.length; i++) {
                if (!is[i]) continue;
                count[i]++;
                sum[i] += c;
            }
        }
        Check.equal("letters", count[0], 26 + 26 + 3 + 30 + 32);
        Check.equal("digits", count[1] * 1000 + sum[1], 10525);
        Check.equal("capitals", count[2], 26 + 30);
        Check.equal("small letters", count[3], 26 + 3 + 32);
        Check.equal("white space", count[4] * 1000 + sum[4], 10000 + 32 + 55 + 118);
        Check.equal("space characters", count[6] * 1000 + sum[6], 2000 + 32 + 160);
        Check.equal("controls", count[7], 32 + 33);
        Check.equal("first letters of names", count[8], 117 + 6);
        Check.equal("letters of names", count[9], 117 + 6 + 10 + 9 + 14 + 33);
        Check.equal("spaces", count[5] * 1000 + sum[5], 5000 + 32 + 9 + 10 + 12 + 13);
    }

    private static void random() {
        Check.equal("nextInt", new Random(42).nextInt(), -1170105035);
        Check.equal("nextLong", new Random(42).nextLong(), -5025562857975149833L);
        Check.equal("nextDouble", new Random(42).nextDouble(), 0.7275636800328681);
        Check.equal("nextFloat", new Random(42).nextFloat(), 0.7275636792182922f);
        byte[] bytes = new byte[5];
        new Random(-7).nextBytes(bytes);
        Check.equal("nextBytes", bytes[0] + " " + bytes[1] + " " + bytes[2] + " " + bytes[3] + " " + bytes[4], "-116 42 -27 68 -125");
        Random pair = new Random(42);
        Check.that("nextGaussian", Math.abs(pair.nextGaussian() - 1.141905315473055) < 1e-14 && Math.abs(pair.nextGaussian() - 0.919407948982788) < 1e-14);
    }

    static class Named extends Hashtable {
        String name = "named";
    }

    private static void collections() {
        Vector v = new Vector(2, 3);
        for (int i = 0; i < 6; i++) v.addElement(new Integer(i % 3));
        Check.equal("vector", v + " " + v.capacity() + " " + v.indexOf(new Integer(2)) + " " + v.lastIndexOf(new Integer(2), 4) + " " + v.contains("x"), "[0, 1, 2, 0, 1, 2] 8 2 2 false");
        Vector copy = (Vector) v.clone();
        v.insertElementAt("new", 6);
        v.removeElementAt(0);
        Check.that("removed", v.removeElement(new Integer(2)) && !v.removeElement("old"));
        Check.equal("changed", v + " " + copy.size() + " " + v.lastElement(), "[1, 0, 1, 2, new] 6 new");
        try {
            v.setSize(-1);
            Check.that("negative size", false);
        } catch (ArrayIndexOutOfBoundsException e) {
            Check.equal("as before", v.size(), 5);
        }
        try {
            v.elementAt(5);
            Check.that("no exception behind the last element", false);
        } catch (ArrayIndexOutOfBoundsException e) {
            Check.that("index", e.getMessage().startsWith("5"));
        }

        Stack stack = new Stack();
        stack.push("a");
        stack.push("b");
        Check.equal("stack", stack.search("a") + " " + stack.search("c") + " " + stack.peek() + stack.pop() + stack.pop() + stack.empty(), "2 -1 bbatrue");
        try {
            stack.pop();
            Check.that("no exception for an empty stack", false);
        } catch (EmptyStackException e) {
        }

        Named table = new Named();
        for (int i = 0; i < 1000; i++) Check.that("new key", table.put("key" + i, new Integer(i)) == null);
        Check.equal("old value", table.put("key7", "seven"), new Integer(7));
        Named twin = (Named) table.clone();
        for (int i = 0; i < 1000; i += 2) table.remove("key" + i);
        int sum = 0;
        for (Enumeration e = table.keys(); e.hasMoreElements();) sum += Integer.parseInt(((String) e.nextElement()).substring(3));
        Check.equal("table", table.size() + " " + sum + " " + table.get("key8") + " " + table.contains("seven") + " " + table.containsKey("key9"), "500 250000 null true true");
        Check.equal("clone", twin.size() + twin.name + twin.get("key8"), "1000named8");

        BitSet a = new BitSet();
        a.set(0);
        a.set(64);
        a.set(70);
        BitSet b = (BitSet) a.clone();
        b.set(500);
        b.clear(64);
        b.clear(9999);
        Check.equal("bits", a + " " + b + " " + a.hashCode() + " " + b.get(64) + b.get(500) + b.get(99999) + " " + new BitSet(65).size(), "{0, 64, 70} {0, 70, 500} 1105 falsetruefalse 128");
        BitSet both = (BitSet) b.clone();
        both.and(a);
        b.xor(a);
        Check.equal("and, xor", both + " " + b, "{0, 70} {64, 500}");
        b.clear(500);
        a.and(b);
        Check.that("equal whatever the room", a.equals(b) && b.equals(a));

        StringTokenizer words = new StringTokenizer("  one two\tthree,four ");
        Check.equal("words", words.countTokens() + words.nextToken() + words.nextToken() + words.nextToken(",") + words.nextToken(" ,") + words.hasMoreTokens(), "3onetwo\tthreefourfalse");
        StringTokenizer asked = new StringTokenizer("a b\u00e9\u00e9c;d");
        Check.equal("other delimiters after a question", asked.nextToken() + asked.hasMoreTokens() + asked.nextToken("\u00e9;") + asked.nextToken() + asked.nextToken(), "atrue bcd");
        StringTokenizer parts = new StringTokenizer("a+b", "+", true);
        Check.equal("parts", parts.countTokens() + parts.nextToken() + parts.nextToken() + parts.nextToken(), "3a+b");
        try {
            parts.nextToken();
            Check.that("no exception without a token", false);
        } catch (NoSuchElementException e) {
        }
        String text = ";;a\t b;\u20acc9 ;;", delimiters = " ;\t\u20ac";
        for (int i = 0; i <= text.length(); i++) {  // every character alone, and those between delimiters
            StringTokenizer all = new StringTokenizer(text.substring(i), delimiters, true);
            StringTokenizer some = new StringTokenizer(text.substring(i), delimiters);
            String token = "";
            for (int k = i; k <= text.length(); k++) {
                boolean ends = k == text.length() || delimiters.indexOf(text.charAt(k)) >= 0;
                if (ends && token.length() > 0) {
                    Check.that("token", all.nextToken().equals(token) && some.nextToken().equals(token));
                    token = "";
                }
                if (ends && k < text.length())
                    Check.that("delimiter", all.nextToken().equals(text.substring(k, k + 1)));
                if (!ends) token += text.charAt(k);
            }
            Check.that("nothing left", !all.hasMoreTokens() && some.countTokens() == 0 && !some.hasMoreTokens());
        }
        StringTokenizer without = new StringTokenizer("a", null);
        try {
            without.hasMoreTokens();
            Check.that("no exception without delimiters", false);
        } catch (NullPointerException e) {
            Check.that("goes on with others", without.nextToken(";").equals("a"));
        }
        Check.that("nothing to look at", !new StringTokenizer("", null).hasMoreTokens());
    }

    static class Unprintable extends RuntimeException {
        public String toString() { throw new IllegalStateException(); }
    }

    private static void threads() throws InterruptedException {
        Thread.currentThread().setPriority(7);
        final Thread[] inner = new Thread[1];
        Thread outer = new Thread("outer") {
            public void run() {
                inner[0] = new Thread();
                throw new Unprintable();  // the thread ends all the same
            }
        };
        outer.setDaemon(true);
        outer.start();
        outer.join();
        Check.that("priority and kind are the maker's", inner[0].getPriority() == 7 && inner[0].isDaemon() && !outer.isAlive());

        Thread.currentThread().interrupt();
        long start = System.currentTimeMillis();
        try {
            new Thread().join();  // never started: it is not alive
            Thread.sleep(60000);
            Check.that("sleep was not interrupted", false);
        } catch (InterruptedException e) {
            Check.that("the mark is gone", !Thread.interrupted() && System.currentTimeMillis() - start < 30000);
        }
        try {
            outer.start();
            Check.that("started twice", false);
        } catch (IllegalThreadStateException e) {
        }

        final boolean[] marks = new boolean[2];
        Thread printer = new Thread() {
            public void run() {
                marks[0] = true;
                System.out.println("who prints waits for the one who holds the stream");
                marks[1] = true;
            }
        };
        synchronized (System.out) {
            printer.start();
            while (!marks[0]) Thread.sleep(1);
            Thread.sleep(50);
            Check.that("printed in between", !marks[1]);
        }
        printer.join();
    }

    public static void main(String[] args) throws InterruptedException {
        strings();
        buffers();
        numbers();
        random();
        collections();
        threads();
        Check.done();
    }
}
