package java.util;

public class StringTokenizer implements Enumeration {
    private final String text;
    private final boolean returnDelimiters;
    private String delimiters;
    private char largest;   // no character above it is a delimiter
    private int low, high;  // a bit for each delimiter below 32, below 64
    private int position;
    private int next;  // where the next token begins, once somebody has asked for it; else -1

    public StringTokenizer(String text) { this(text, " \t\n\r"); }

    public StringTokenizer(String text, String delimiters) { this(text, delimiters, false); }

    public StringTokenizer(String text, String delimiters, boolean returnDelimiters) {
        this.text = text;
        this.returnDelimiters = returnDelimiters;
        setDelimiters(delimiters);
    }

    /** Who passes null finds out when the first token is looked for. */
    private void setDelimiters(String delimiters) {
        this.delimiters = delimiters;
        next = -1;
        largest = 0;
        low = high = 0;
        for (int i = 0; delimiters != null && i < delimiters.length(); i++) {
            char c = delimiters.charAt(i);
            if (c > largest) largest = c;
            if (c < 32) low |= 1 << c;
            else if (c < 64) high |= 1 << c;
        }
    }

    /**
     * From there on the first character that is a delimiter, or that is none; behind the text without one.
     */
    private int find(boolean delimiter, int from) {
        String text = this.text;
        String delimiters = this.delimiters;
        char largest = this.largest;
        int low = this.low;
        int high = this.high;
        int length = text.length();
        if (from < length && delimiters == null) throw new NullPointerException();
        for (; from < length; from++) {
            char c = text.charAt(from);
            boolean found = c < 64 ? ((c < 32 ? low : high) & 1 << c) != 0 : c <= largest && delimiters.indexOf(c) >= 0;
            if (found == delimiter) break;
        }
        return from;
    }

    private int start(int from) { return returnDelimiters ? from : find(false, from); }

    /** Behind the token that starts there. */
    private int end(int start) {
        int end = find(true, start);
        return end == start && returnDelimiters && end < text.length() ? end + 1 : end;
    }

    public boolean hasMoreTokens() {
        if (next < 0) next = start(position);
        return next < text.length();
    }

    public String nextToken() {
        if (!hasMoreTokens()) throw new NoSuchElementException();
        int start = next;
        position = end(start);
        next = -1;
        return text.substring(start, position);
    }

    /** Goes on with other delimiters from here. */
    public String nextToken(String delimiters) {
        setDelimiters(delimiters);
        return nextToken();
    }

    public boolean hasMoreElements() { return hasMoreTokens(); }

    public Object nextElement() { return nextToken(); }

    public int countTokens() {
        int count = 0;
        for (int i = start(position); i < text.length(); i = start(end(i))) count++;
        return count;
    }
}
