/** A checksum by table: for each byte a look-up, a shift and an exclusive or. */
public class Crc extends Kernel {
    private static final int[] TABLE = new int[256];
    private final byte[] data = new byte[100000];

    static {
        for (int i = 0; i < 256; i++) {
            int word = i;
            for (int bit = 0; bit < 8; bit++) word = (word & 1) == 0 ? word >>> 1 : word >>> 1 ^ 0xEDB88320;
            TABLE[i] = word;
        }
    }

    Crc() {
        for (int i = 0; i < data.length; i++) data[i] = (byte) (i * i >> 3);
    }

    private static int crc(byte[] data) {
        int crc = -1;
        for (int i = 0; i < data.length; i++) crc = TABLE[(crc ^ data[i]) & 0xFF] ^ crc >>> 8;
        return ~crc;
    }

    int round() { return crc(data); }

    public static void main(String[] args) { new Crc().measure(args); }
}
