package java.lang;

/** What a static initialiser threw, unless that was an Error itself. The machine makes it. */
public class ExceptionInInitializerError extends LinkageError {
    private Throwable exception;

    public ExceptionInInitializerError() {}

    public ExceptionInInitializerError(String message) { super(message); }

    public ExceptionInInitializerError(Throwable exception) { this.exception = exception; }

    public Throwable getException() { return exception; }

    public void printStackTrace(java.io.PrintStream out) {
        super.printStackTrace(out);
        if (exception != null) {
            out.print("caused by ");
            exception.printStackTrace(out);
        }
    }
}
