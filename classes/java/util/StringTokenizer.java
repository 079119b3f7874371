package java.util;

public class StringTokenizer implements Enumeration {
    private final String text;
    private final boolean returnDelimiters;
    private String delimiters;
    private char largest;  // no character above it is a delimiter
    private int position;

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
        largest = delimiters == null ? '\uFFFF' : 0;
        for (int i = 0; delimiters != null && i < delimiters.length(); i++) {
            if (delimiters.charAt(i) > largest) largest = delimiters.charAt(i);
        }
    }

    /**
     * From there on the first character that is a delimiter, or that is none; behind the text without one.
     */
    private int find(boolean delimiter, int from) {
        String text = this.text;
        String delimiters = this.delimiters;
        char largest = this.largest;
        int length = text.length();
        for (; from < length; from++) {
            char c = text.charAt(from);
            if ((c <= largest && delimiters.indexOf(c) >= 0) == delimiter) break;
        }
        return from;
    }

    private int start(int from) { return returnDelimiters ? from : find(false, from); }

    /** Behind the token that starts there. */
    private int end(int start) {
        int end = find(true, start);
        return end == start && returnDelimiters && end < text.length() ? end + 1 : end;
    }

    public boolean hasMoreTokens() { return start(position) < text.length(); }

    public String nextToken() {
        int start = start(position);
        if (start == text.length()) throw new NoSuchElementException();
        position = end(start);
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
