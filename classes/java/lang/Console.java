package java.lang;

import java.io.IOException;
import java.io.OutputStream;

/** Standard output or standard error. Not buffered: what is printed is out, even when the process dies. */
class Console extends OutputStream {
    private final int file;

    Console(int file) { this.file = file; }

    public void write(int b) throws IOException { write(new byte[] {(byte) b}, 0, 1); }

    public void write(byte[] bytes, int offset, int count) throws IOException {
        if (offset < 0 || count < 0 || offset > bytes.length - count)
            throw new ArrayIndexOutOfBoundsException();
        System.write(file, bytes, offset, count);
    }
}
