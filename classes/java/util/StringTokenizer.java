package java.util;

public class StringTokenizer implements Enumeration {
    private final String text;
    private final boolean returnDelimiters;
    private String delimiters;
    private int position;

    public StringTokenizer(String text) { this(text, " \t\n\r"); }

    public StringTokenizer(String text, String delimiters) { this(text, delimiters, false); }

    public StringTokenizer(String text, String delimiters, boolean returnDelimiters) {
        this.text = text;
        this.delimiters = delimiters;
        this.returnDelimiters = returnDelimiters;
    }

    /**
     * From there on the first character that is a delimiter, or that is none; behind the text without one.
     */
    private int find(boolean delimiter, int from) {
        String text = this.text;
        String delimiters = this.delimiters;
        int length = text.length();
        while (from < length && delimiters.indexOf(text.charAt(from)) >= 0 != delimiter) from++;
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
        this.delimiters = delimiters;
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
