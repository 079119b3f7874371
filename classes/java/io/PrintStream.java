package java.io;

/**
 * Prints values as text. Each call writes its text in one piece, so that lines of several threads do not
 * mix.
 */
public class PrintStream extends OutputStream {
    private final OutputStream out;
    private boolean trouble;

    public PrintStream(OutputStream out) {
        if (out == null) throw new NullPointerException();
        this.out = out;
    }

    /** Passes all on at once anyway, whatever `autoFlush` says. */
    public PrintStream(OutputStream out, boolean autoFlush) { this(out); }

    public void write(int b) { write(new byte[] {(byte) b}, 0, 1); }

    public synchronized void write(byte[] bytes, int offset, int count) {
        try {
            out.write(bytes, offset, count);
        } catch (IOException e) {
            trouble = true;
        }
    }

    public synchronized void flush() {
        try {
            out.flush();
        } catch (IOException e) {
            trouble = true;
        }
    }

    public synchronized void close() {
        try {
            out.close();
        } catch (IOException e) {
            trouble = true;
        }
    }

    /** Whether anything could not be written so far. */
    public synchronized boolean checkError() {
        flush();
        return trouble;
    }

    /** Plain text for the console needs neither bytes nor a line's copy. False: nothing is written yet. */
    private synchronized native boolean show(OutputStream out, String s, boolean line);

    private void text(String s) {
        if (show(out, s, false)) return;
        byte[] bytes = String.valueOf(s).getBytes();
        write(bytes, 0, bytes.length);
    }

    public void print(String s) { text(s); }
    public void print(Object o) { text(String.valueOf(o)); }
    public void print(char[] s) { text(String.valueOf(s)); }
    public void print(boolean b) { text(String.valueOf(b)); }
    public void print(char c) { text(String.valueOf(c)); }
    public void print(int i) { text(String.valueOf(i)); }
    public void print(long l) { text(String.valueOf(l)); }
    public void print(float f) { text(String.valueOf(f)); }
    public void print(double d) { text(String.valueOf(d)); }

    private void line(String s) {
        if (!show(out, s, true)) text(String.valueOf(s).concat("\n"));
    }

    public void println() { text("\n"); }
    public void println(String s) { line(s); }
    public void println(Object o) { line(String.valueOf(o)); }
    public void println(char[] s) { line(String.valueOf(s)); }
    public void println(boolean b) { line(String.valueOf(b)); }
    public void println(char c) { line(String.valueOf(c)); }
    public void println(int i) { line(String.valueOf(i)); }
    public void println(long l) { line(String.valueOf(l)); }
    public void println(float f) { line(String.valueOf(f)); }
    public void println(double d) { line(String.valueOf(d)); }
}
