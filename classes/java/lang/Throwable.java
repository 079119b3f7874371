package java.lang;

import java.io.PrintStream;

public class Throwable {
    // The machine makes exceptions of its own without running Java code: it writes these two fields.
    private String detailMessage;
    private Object backtrace;  // the machine's record of the frames that `fillInStackTrace` found

    public Throwable() { fillInStackTrace(); }

    public Throwable(String message) {
        fillInStackTrace();
        detailMessage = message;
    }

    public String getMessage() { return detailMessage; }

    public String getLocalizedMessage() { return getMessage(); }

    public String toString() {
        String message = getLocalizedMessage();
        String name = getClass().getName();
        return message == null ? name : name + ": " + message;
    }

    /** Leaves out the frames of this exception's own constructors. */
    public native Throwable fillInStackTrace();

    /** A line of the trace, newest first: "\tat Queens.place(Queens.java:12)"; null behind the last one. */
    private native String frame(int depth);

    public void printStackTrace() { printStackTrace(System.err); }

    public void printStackTrace(PrintStream out) {
        synchronized (out) {
            out.println(this);
            String frame;
            for (int i = 0; (frame = frame(i)) != null; i++) out.println(frame);
        }
    }
}
