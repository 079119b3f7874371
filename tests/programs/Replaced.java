// run:
// run: VORL_COMPILEOPT=NBUILTIN
// run: VORL_COMPILEOPT=BUILTIN

import java.util.Random;
import java.util.Vector;

/** Library methods for which the compiler has bodies of its own. */
public class Replaced {
    /** Looks into the vector that is being searched, or throws. */
    static class Nosy {
        final Vector vector;
        final int wanted;

        Nosy(Vector vector, int wanted) {
            this.vector = vector;
            this.wanted = wanted;
        }

        public boolean equals(Object other) {
            if (wanted < 0) throw new IllegalStateException("asked for " + other);
            return vector.elementAt(wanted) == other && vector.contains(other);
        }
    }

    /** Says that it has more elements than there is room for. */
    static class Boaster extends Vector {
        Boaster(int count) {
            super(4);
            addElement("one");
            elementCount = count;
        }
    }

    static void strings() {
        String[] strings = {"", "a", "ab", "abc", "abcd", "abcde", "xabcx".substring(1, 4), "bc", "abd", "Abc", "abcdefgh",
                            new String("abcdefgh"), "abcdefgi", "bbcdefgh"};
        StringBuffer text = new StringBuffer();
        for (int i = 0; i < strings.length; i++) {
            for (int k = 0; k < strings.length; k++) text.append(strings[i].equals(strings[k]) ? '=' : '.');
            text.append('\n');
        }
        System.out.print(text);
        Object[] others = {null, new Object(), new char[] {'a'}, new String[] {"a"}, new int[0], "a".getClass(), new Integer(1)};
        for (int i = 0; i < others.length; i++) Check.that("a equals " + i, !"a".equals(others[i]));
        Check.that("the same again", "a".equals("xa".substring(1)));
    }

    static void random() {
        Random random = new Random(42);
        for (int i = 0; i < 5; i++) System.out.println(random.nextInt() + " " + random.nextLong() + " " + random.nextDouble());
        byte[] bytes = new byte[7];
        random.nextBytes(bytes);
        for (int i = 0; i < bytes.length; i++) System.out.print(bytes[i] + " ");
        System.out.println(random.nextFloat());
    }

    static String failure(Vector vector, int what, Object element, int index) {
        try {
            switch (what) {
                case 0: return "" + vector.elementAt(index);
                case 1: vector.removeElementAt(index); return "removed";
                case 2: return "" + vector.indexOf(element, index);
                case 3: return "" + vector.contains(element);
                default: return "" + vector.removeElement(element);
            }
        } catch (RuntimeException e) {
            if (element == null) e.printStackTrace(System.out);
            return e.toString();
        }
    }

    static void vectors() throws InterruptedException {
        final Vector vector = new Vector();
        int[] array = {1};
        Object[] elements = {"one", "two", null, array, "three", "two", new Integer(5)};
        for (int i = 0; i < elements.length; i++) vector.addElement(elements[i]);
        System.out.println(vector.indexOf("two") + " " + vector.indexOf("two", 2) + " " + vector.indexOf("two", 6) + " "
                           + vector.indexOf(array) + " " + vector.indexOf(new int[] {1}) + " " + vector.indexOf(new Integer(5)));
        System.out.println(vector.contains("three") + " " + vector.contains("four") + " " + vector.elementAt(6));
        System.out.println(vector.indexOf(new Nosy(vector, 4)));

        int[] indexes = {-1, 7, Integer.MIN_VALUE, 0};
        for (int what = 0; what < 5; what++) {
            for (int i = 0; i < indexes.length; i++) {
                System.out.println(what + " " + indexes[i] + ": " + failure((Vector) vector.clone(), what, null, indexes[i]));
            }
        }
        System.out.println(failure(vector, 2, new Nosy(vector, -1), 0));
        Vector boaster = new Boaster(30);
        Check.that("an element too many", failure(boaster, 4, "one", 0).startsWith("java.lang.ArrayIndexOutOfBounds"));
        Check.that("all are there", boaster.size() == 30);
        final Vector shrinking = (Vector) vector.clone();
        Object shrinks = new Object() {
            public boolean equals(Object other) {
                if (other == null) shrinking.setSize(1);
                return other == null;
            }
        };
        System.out.println(failure(shrinking, 4, shrinks, 0) + " " + shrinking.size());
        synchronized (vector) {  // by the owner of its monitor
            System.out.println(vector.elementAt(1) + " " + vector.removeElement("two") + " " + vector.size());
        }
        vector.removeElementAt(1);
        vector.removeElementAt(vector.size() - 1);
        System.out.println(vector.indexOf(array) + " " + vector.removeElement("two") + " " + vector.removeElement("two") + " "
                           + vector.size());

        // An exception has left the vector above: its monitor must be free for others.
        final int[] sum = new int[1];
        Thread[] threads = new Thread[4];
        for (int t = 0; t < threads.length; t++) {
            threads[t] = new Thread() {
                public void run() {
                    for (int i = 0; i < 2000; i++) {
                        synchronized (vector) {
                            if (vector.elementAt(0).equals("one") && vector.contains("three")) sum[0]++;
                        }
                        vector.elementAt(0);
                    }
                }
            };
            threads[t].start();
        }
        for (int t = 0; t < threads.length; t++) threads[t].join();
        System.out.println(sum[0]);
    }

    /** Who searches a vector again and again lets others in. */
    static void turns() throws InterruptedException {
        final Vector vector = new Vector();
        vector.setSize(5000);
        final boolean[] ends = new boolean[1];
        final long latest = System.currentTimeMillis() + 10000;
        final Object patient = new Object() {
            public boolean equals(Object other) { return ends[0] || System.currentTimeMillis() > latest; }
        };
        Thread searcher = new Thread() {
            public void run() {
                while (!vector.contains(patient)) continue;
            }
        };
        searcher.start();
        Thread.sleep(20);
        synchronized (vector) { ends[0] = true; }
        Check.that("let in", System.currentTimeMillis() < latest);
        searcher.join();
    }

    public static void main(String[] args) throws InterruptedException {
        for (int round = 0; round < 2; round++) {
            strings();
            random();
            vectors();
        }
        turns();
        Check.done();
    }
}
