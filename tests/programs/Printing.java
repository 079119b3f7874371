import java.io.OutputStream;
import java.io.PrintStream;

/** Text takes a short way to the console when it is plain; every way must write the same bytes. */
public class Printing {
    /** Shows what arrives as numbers. */
    private static class Bytes extends OutputStream {
        private final StringBuffer text = new StringBuffer();

        public void write(int b) { text.append(b & 0xFF).append(' '); }

        public String toString() { return text.toString().trim(); }
    }

    /** Everything passes through `write`, whatever the method that prints it. */
    private static class Upper extends PrintStream {
        Upper() { super(System.out); }

        public void write(byte[] bytes, int offset, int count) {
            for (int i = offset; i < offset + count; i++)
                bytes[i] = (byte) Character.toUpperCase((char) bytes[i]);
            super.write(bytes, offset, count);
        }
    }

    private static void print(PrintStream out) {
        out.println((String) null);
        out.print((Object) null);
        out.print("");
        out.println();
        out.println("xplainx".substring(1, 6));
        out.println("\u00FCber \u20AC 5 \u0001");
        out.print("a\0b\n");
        out.println(new char[] {'c', 'd'});
        out.print(-1);
        out.println('!');
    }

    public static void main(String[] args) {
        print(System.out);
        Bytes bytes = new Bytes();
        print(new PrintStream(bytes));
        System.out.println(bytes);
        PrintStream upper = new Upper();
        upper.println("loud");
        upper.print("and clear\n");
        try {
            new PrintStream(null);
        } catch (NullPointerException e) {
            System.out.println(e);
        }
    }
}
