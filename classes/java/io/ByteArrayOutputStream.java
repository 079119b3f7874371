package java.io;

public class ByteArrayOutputStream extends OutputStream {
    protected byte[] buf = new byte[32];
    protected int count;

    private void reserve(int more) {
        if (count + more <= buf.length) return;
        byte[] larger = new byte[Math.max(count + more, 2 * buf.length)];
        System.arraycopy(buf, 0, larger, 0, count);
        buf = larger;
    }

    public synchronized void write(int b) {
        reserve(1);
        buf[count++] = (byte) b;
    }

    public synchronized void write(byte[] bytes, int offset, int length) {
        reserve(length);
        System.arraycopy(bytes, offset, buf, count, length);
        count += length;
    }

    public synchronized void reset() { count = 0; }

    public synchronized int size() { return count; }

    public synchronized byte[] toByteArray() {
        byte[] bytes = new byte[count];
        System.arraycopy(buf, 0, bytes, 0, count);
        return bytes;
    }

    public synchronized String toString() { return new String(buf, 0, count); }
}
