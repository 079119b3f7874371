import java.util.Hashtable;

/** Builds strings and counts them in a hash table: the class library at work. */
public class Words extends Kernel {
    static class Count {
        int n;
    }

    private static String word(int i) {
        StringBuffer text = new StringBuffer();
        for (; i > 0; i /= 5) text.append((char) ('a' + i % 5)).append("no");
        return text.toString();
    }

    int round() {
        Hashtable counts = new Hashtable();
        int checksum = 0;
        for (int i = 0; i < 1500; i++) {
            String word = word(i * i % 701);
            Count count = (Count) counts.get(word);
            if (count == null) counts.put(word, count = new Count());
            count.n++;
            checksum = 31 * checksum + word.hashCode() + count.n;
        }
        return checksum + counts.size();
    }

    public static void main(String[] args) { new Words().measure(args); }
}
