package java.util;

public class StringTokenizer implements Enumeration {
    private final String text;
    private final boolean returnDelimiters;
    private String delimiters;
    private char largest;   // no character above it is a delimiter
    private int low, high;  // a bit for each delimiter below 32, below 64
    private int noted;      // characters below that have one: 64, or 0 where delimiters are null
    private int position;   // behind the last token
    private int next;       // where the next one begins, -1: nobody has looked for it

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
        largest = delimiters == null ? Character.MAX_VALUE : 0;
        noted = delimiters == null ? 0 : 64;
        low = high = 0;
        for (int i = 0; delimiters != null && i < delimiters.length(); i++) {
            char c = delimiters.charAt(i);
            if (c > largest) largest = c;
            if (c < 32) low |= 1 << c;
            else if (c < 64) high |= 1 << c;
        }
    }

    private boolean isDelimiter(char c) {
        if (c > largest) return false;
        return c < noted ? ((c < 32 ? low : high) & 1 << c) != 0 : delimiters.indexOf(c) >= 0;
    }

    /** The first place from there on where a token may begin. */
    private int start(int from) {
        String text = this.text;
        int length = text.length();
        while (from < length && !returnDelimiters && isDelimiter(text.charAt(from))) from++;
        return from;
    }

    /** Goes on behind the next token, and to the one after it. */
    private void pass() {
        String text = this.text;
        int length = text.length();
        int end = next;
        while (end < length && !isDelimiter(text.charAt(end))) end++;
        if (returnDelimiters) {
            if (end == next) end++;
            position = next = end;
            return;
        }
        position = end;
        do end++;
        while (end < length && isDelimiter(text.charAt(end)));
        next = end;
    }

    public boolean hasMoreTokens() {
        if (next < 0) next = start(position);
        return next < text.length();
    }

    public String nextToken() {
        if (!hasMoreTokens()) throw new NoSuchElementException();
        int start = next;
        pass();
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
        int position = this.position;
        int next = this.next;
        int count = 0;
        try {
            for (; hasMoreTokens(); count++) pass();
        } finally {  // the stack may end on the way
            this.position = position;
            this.next = next;
        }
        return count;
    }
}
