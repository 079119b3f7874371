import java.util.*;

/** Algorithms whose results are published: checksums, digests, generators, orbits, counts. */
public class KnownAnswers {
    // ---- Text of a digest: each word with its leading zeros

    private static String hex(int word) {
        String text = Integer.toHexString(word);
        return "00000000".substring(text.length()) + text;
    }

    private static String hex(long word) { return hex((int) (word >>> 32)) + hex((int) word); }

    // ---- 32 bits

    private static int crc32(byte[] bytes) {
        int[] table = new int[256];
        for (int i = 0; i < 256; i++) {
            int c = i;
            for (int k = 0; k < 8; k++) c = (c & 1) != 0 ? c >>> 1 ^ 0xEDB88320 : c >>> 1;
            table[i] = c;
        }
        int crc = -1;
        for (int i = 0; i < bytes.length; i++) crc = table[(crc ^ bytes[i]) & 0xFF] ^ crc >>> 8;
        return ~crc;
    }

    /** The message, a one bit, zeros, and its length in bits in the last 8 bytes. */
    private static byte[] pad(byte[] message, int block, boolean bigEndian) {
        int length = (message.length + 1 + block / 8 + block - 1) / block * block;
        byte[] padded = new byte[length];
        System.arraycopy(message, 0, padded, 0, message.length);
        padded[message.length] = (byte) 0x80;
        long bits = 8L * message.length;
        for (int i = 0; i < 8; i++) padded[length - 8 + i] = (byte) (bits >>> (bigEndian ? 56 - 8 * i : 8 * i));
        return padded;
    }

    private static String md5(byte[] message) {
        int[] shifts = {7, 12, 17, 22, 5, 9, 14, 20, 4, 11, 16, 23, 6, 10, 15, 21};
        int[] sines = new int[64];
        for (int i = 0; i < 64; i++) sines[i] = (int) (long) (Math.abs(Math.sin(i + 1)) * 4294967296.0);
        int a0 = 0x67452301, b0 = 0xEFCDAB89, c0 = 0x98BADCFE, d0 = 0x10325476;
        byte[] bytes = pad(message, 64, false);
        int[] words = new int[16];
        for (int at = 0; at < bytes.length; at += 64) {
            for (int i = 0; i < 16; i++) {
                int p = at + 4 * i;
                words[i] = bytes[p] & 0xFF | (bytes[p + 1] & 0xFF) << 8 | (bytes[p + 2] & 0xFF) << 16 | bytes[p + 3] << 24;
            }
            int a = a0, b = b0, c = c0, d = d0;
            for (int i = 0; i < 64; i++) {
                int f, g;
                switch (i >> 4) {
                    case 0: f = b & c | ~b & d; g = i; break;
                    case 1: f = d & b | ~d & c; g = 5 * i + 1 & 15; break;
                    case 2: f = b ^ c ^ d; g = 3 * i + 5 & 15; break;
                    default: f = c ^ (b | ~d); g = 7 * i & 15;
                }
                f += a + sines[i] + words[g];
                a = d;
                d = c;
                c = b;
                int shift = shifts[i >> 4 << 2 | i & 3];
                b += f << shift | f >>> 32 - shift;
            }
            a0 += a;
            b0 += b;
            c0 += c;
            d0 += d;
        }
        int[] state = {a0, b0, c0, d0};
        String text = "";
        for (int i = 0; i < 16; i++) text += hex(state[i >> 2] >>> 8 * (i & 3) & 0xFF).substring(6);
        return text;
    }

    private static String sha1(byte[] message) {
        int[] h = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476, 0xC3D2E1F0};
        byte[] bytes = pad(message, 64, true);
        int[] w = new int[80];
        for (int at = 0; at < bytes.length; at += 64) {
            for (int i = 0; i < 80; i++) {
                if (i < 16) {
                    for (int k = 0; k < 4; k++) w[i] = w[i] << 8 | bytes[at + 4 * i + k] & 0xFF;
                } else {
                    int x = w[i - 3] ^ w[i - 8] ^ w[i - 14] ^ w[i - 16];
                    w[i] = x << 1 | x >>> 31;
                }
            }
            int a = h[0], b = h[1], c = h[2], d = h[3], e = h[4];
            for (int i = 0; i < 80; i++) {
                int f = i < 20 ? (b & c | ~b & d) + 0x5A827999 : i < 40 ? (b ^ c ^ d) + 0x6ED9EBA1
                        : i < 60 ? (b & c | b & d | c & d) + 0x8F1BBCDC : (b ^ c ^ d) + 0xCA62C1D6;
                f += (a << 5 | a >>> 27) + e + w[i];
                e = d;
                d = c;
                c = b << 30 | b >>> 2;
                b = a;
                a = f;
            }
            h[0] += a;
            h[1] += b;
            h[2] += c;
            h[3] += d;
            h[4] += e;
        }
        return hex(h[0]) + hex(h[1]) + hex(h[2]) + hex(h[3]) + hex(h[4]);
    }

    /** Word `i` of the sequence that the Mersenne twister makes from the seed. */
    private static long twister(int seed, int i) {
        int[] state = new int[624];
        state[0] = seed;
        for (int k = 1; k < 624; k++) state[k] = 1812433253 * (state[k - 1] ^ state[k - 1] >>> 30) + k;
        int y = 0;
        for (int n = 0; n < i; n++) {
            int k = n % 624;
            y = state[k] & 0x80000000 | state[(k + 1) % 624] & 0x7FFFFFFF;
            state[k] = state[(k + 397) % 624] ^ y >>> 1 ^ ((y & 1) != 0 ? 0x9908B0DF : 0);
            y = state[k];
            y ^= y >>> 11;
            y ^= y << 7 & 0x9D2C5680;
            y ^= y << 15 & 0xEFC60000;
            y ^= y >>> 18;
        }
        return y & 0xFFFFFFFFL;
    }

    // ---- 64 bits

    /** The first 64 bits of the fraction of a prime's root, found by halving: with longs alone. */
    private static long rootFraction(int prime, int degree) {
        int whole = 1;
        while ((degree == 2 ? (whole + 1) * (whole + 1) : (whole + 1) * (whole + 1) * (whole + 1)) <= prime) whole++;
        long fraction = 0;
        for (int bit = 63; bit >= 0; bit--) {
            long trial = fraction | 1L << bit;
            int[] x = {(int) trial, (int) (trial >>> 32), whole};
            int[] power = multiply(x, x);
            if (degree == 3) power = multiply(power, x);
            int words = 2 * degree;  // below the point
            long above = (power[words] & 0xFFFFFFFFL) + ((long) power[words + 1] << 32);
            if (above < prime) fraction = trial;
        }
        return fraction;
    }

    private static int[] multiply(int[] a, int[] b) {
        int[] product = new int[a.length + b.length];
        for (int i = 0; i < a.length; i++) {
            long carry = 0;
            for (int k = 0; k < b.length; k++) {
                carry += (a[i] & 0xFFFFFFFFL) * (b[k] & 0xFFFFFFFFL) + (product[i + k] & 0xFFFFFFFFL);
                product[i + k] = (int) carry;
                carry >>>= 32;
            }
            product[i + b.length] = (int) carry;
        }
        return product;
    }

    private static long rotate(long x, int n) { return x >>> n | x << 64 - n; }

    private static String sha512(byte[] message) {
        int[] primes = new int[80];
        for (int n = 0, p = 2; n < 80; p++) {
            boolean isPrime = true;
            for (int i = 0; i < n; i++) isPrime &= p % primes[i] != 0;
            if (isPrime) primes[n++] = p;
        }
        long[] k = new long[80];
        long[] h = new long[8];
        for (int i = 0; i < 80; i++) k[i] = rootFraction(primes[i], 3);
        for (int i = 0; i < 8; i++) h[i] = rootFraction(primes[i], 2);

        byte[] bytes = pad(message, 128, true);
        long[] w = new long[80];
        for (int at = 0; at < bytes.length; at += 128) {
            for (int i = 0; i < 80; i++) {
                if (i < 16) {
                    for (int b = 0; b < 8; b++) w[i] = w[i] << 8 | bytes[at + 8 * i + b] & 0xFF;
                } else {
                    long x = w[i - 15];
                    long y = w[i - 2];
                    w[i] = w[i - 16] + (rotate(x, 1) ^ rotate(x, 8) ^ x >>> 7) + w[i - 7] + (rotate(y, 19) ^ rotate(y, 61) ^ y >>> 6);
                }
            }
            long[] v = (long[]) h.clone();
            for (int i = 0; i < 80; i++) {
                long t1 = v[7] + (rotate(v[4], 14) ^ rotate(v[4], 18) ^ rotate(v[4], 41)) + (v[4] & v[5] ^ ~v[4] & v[6]) + k[i] + w[i];
                long t2 = (rotate(v[0], 28) ^ rotate(v[0], 34) ^ rotate(v[0], 39)) + (v[0] & v[1] ^ v[0] & v[2] ^ v[1] & v[2]);
                System.arraycopy(v, 0, v, 1, 7);
                v[4] += t1;
                v[0] = t1 + t2;
            }
            for (int i = 0; i < 8; i++) h[i] += v[i];
        }
        String text = "";
        for (int i = 0; i < 8; i++) text += hex(h[i]);
        return text;
    }

    // ---- Floating point

    static final class Body {
        double x, y, z, vx, vy, vz, mass;

        Body(double x, double y, double z, double vx, double vy, double vz, double mass) {
            this.x = x;
            this.y = y;
            this.z = z;
            this.vx = vx * 365.24;
            this.vy = vy * 365.24;
            this.vz = vz * 365.24;
            this.mass = mass * 4 * Math.PI * Math.PI;
        }
    }

    /** Energy of the sun and the four large planets after so many steps of 0.01 days of a year. */
    private static double energy(int steps) {
        Body[] bodies = {
            new Body(0, 0, 0, 0, 0, 0, 1),
            new Body(4.84143144246472090e+00, -1.16032004402742839e+00, -1.03622044471123109e-01,
                     1.66007664274403694e-03, 7.69901118419740425e-03, -6.90460016972063023e-05, 9.54791938424326609e-04),
            new Body(8.34336671824457987e+00, 4.12479856412430479e+00, -4.03523417114321381e-01,
                     -2.76742510726411e-03, 4.99852801234917238e-03, 2.30417297573763929e-05, 2.85885980666130812e-04),
            new Body(1.28943695621391310e+01, -1.51111514016986312e+01, -2.23307578892655734e-01,
                     2.96460137564761618e-03, 2.37847173959480950e-03, -2.96589568540237556e-05, 4.36624404335156298e-05),
            new Body(1.53796971148509165e+01, -2.59193146099879641e+01, 1.79258772950371181e-01,
                     2.68067772490389322e-03, 1.62824170038242295e-03, -9.51592254519715870e-05, 5.15138902046611451e-05),
        };
        for (int i = 1; i < bodies.length; i++) {
            bodies[0].vx -= bodies[i].vx * bodies[i].mass / bodies[0].mass;
            bodies[0].vy -= bodies[i].vy * bodies[i].mass / bodies[0].mass;
            bodies[0].vz -= bodies[i].vz * bodies[i].mass / bodies[0].mass;
        }
        for (; steps > 0; steps--) {
            for (int i = 0; i < bodies.length; i++) {
                Body a = bodies[i];
                for (int k = i + 1; k < bodies.length; k++) {
                    Body b = bodies[k];
                    double dx = a.x - b.x, dy = a.y - b.y, dz = a.z - b.z;
                    double square = dx * dx + dy * dy + dz * dz;
                    double pull = 0.01 / (square * Math.sqrt(square));
                    a.vx -= dx * b.mass * pull;
                    a.vy -= dy * b.mass * pull;
                    a.vz -= dz * b.mass * pull;
                    b.vx += dx * a.mass * pull;
                    b.vy += dy * a.mass * pull;
                    b.vz += dz * a.mass * pull;
                }
            }
            for (int i = 0; i < bodies.length; i++) {
                Body a = bodies[i];
                a.x += 0.01 * a.vx;
                a.y += 0.01 * a.vy;
                a.z += 0.01 * a.vz;
            }
        }
        double e = 0;
        for (int i = 0; i < bodies.length; i++) {
            Body a = bodies[i];
            e += 0.5 * a.mass * (a.vx * a.vx + a.vy * a.vy + a.vz * a.vz);
            for (int k = i + 1; k < bodies.length; k++) {
                Body b = bodies[k];
                double dx = a.x - b.x, dy = a.y - b.y, dz = a.z - b.z;
                e -= a.mass * b.mass / Math.sqrt(dx * dx + dy * dy + dz * dz);
            }
        }
        return e;
    }

    /** The largest singular value of the matrix 1, 1/2, 1/3; 1/4, 1/5 ... along its diagonals. */
    private static double spectralNorm(int n) {
        double[] u = new double[n], v = new double[n], t = new double[n];
        for (int i = 0; i < n; i++) u[i] = 1;
        for (int round = 0; round < 10; round++) {
            times(u, t, false);
            times(t, v, true);
            times(v, t, false);
            times(t, u, true);
        }
        double uv = 0, vv = 0;
        for (int i = 0; i < n; i++) {
            uv += u[i] * v[i];
            vv += v[i] * v[i];
        }
        return Math.sqrt(uv / vv);
    }

    private static void times(double[] from, double[] to, boolean transposed) {
        for (int i = 0; i < from.length; i++) {
            double sum = 0;
            for (int k = 0; k < from.length; k++) {
                int row = transposed ? k : i;
                int column = transposed ? i : k;
                sum += from[k] / ((row + column) * (row + column + 1) / 2 + row + 1);
            }
            to[i] = sum;
        }
    }

    private static String rounded(double x) {
        long billionths = Math.round(Math.abs(x) * 1e9);
        String fraction = String.valueOf(billionths % 1000000000 + 1000000000).substring(1);
        return (x < 0 ? "-" : "") + billionths / 1000000000 + "." + fraction;
    }

    // ---- Arrays, objects, recursion

    /** The most flips of a prefix that any order of n numbers takes until 1 stands first, and the checksum. */
    private static String flips(int n) {
        int[] order = new int[n], counts = new int[n];
        for (int i = 0; i < n; i++) order[i] = i;
        int most = 0, checksum = 0, r = n;
        for (int nth = 0;; nth++) {
            for (; r != 1; r--) counts[r - 1] = r;
            int[] work = (int[]) order.clone();
            int flips = 0;
            for (int first; (first = work[0]) != 0; flips++) {
                for (int i = 0, k = first; i < k; i++, k--) {
                    int x = work[i];
                    work[i] = work[k];
                    work[k] = x;
                }
            }
            most = Math.max(most, flips);
            checksum += nth % 2 == 0 ? flips : -flips;
            for (;; r++) {
                if (r == n) return checksum + " " + most;
                int first = order[0];
                for (int i = 0; i < r; i++) order[i] = order[i + 1];
                order[r] = first;
                if (--counts[r] > 0) break;
            }
        }
    }

    /** Digits of pi, each by streams of remainders. */
    private static String pi(int digits) {
        int[] rest = new int[digits * 10 / 3 + 2];
        for (int i = 0; i < rest.length; i++) rest[i] = 2;
        StringBuffer text = new StringBuffer();
        int held = -1, nines = 0;
        while (text.length() < digits) {
            int carry = 0;
            for (int i = rest.length - 1; i >= 0; i--) {
                int x = 10 * rest[i] + carry * (i + 1);
                rest[i] = i == 0 ? x % 10 : x % (2 * i + 1);
                carry = i == 0 ? x / 10 : x / (2 * i + 1);
            }
            if (carry == 9) {
                nines++;
                continue;
            }
            if (held >= 0) text.append(held + carry / 10);
            for (; nines > 0; nines--) text.append(carry / 10 == 1 ? 0 : 9);
            held = carry % 10;
        }
        return text.toString().substring(0, digits);
    }

    private static int distance(String a, String b) {
        int[][] cost = new int[a.length() + 1][b.length() + 1];
        for (int i = 0; i <= a.length(); i++) {
            for (int k = 0; k <= b.length(); k++) {
                cost[i][k] = i == 0 ? k : k == 0 ? i
                        : Math.min(Math.min(cost[i - 1][k], cost[i][k - 1]) + 1, cost[i - 1][k - 1] + (a.charAt(i - 1) == b.charAt(k - 1) ? 0 : 1));
            }
        }
        return cost[a.length()][b.length()];
    }

    private static int primesBelow(int n) {
        BitSet composite = new BitSet(n);
        int count = 0;
        for (int i = 2; i < n; i++) {
            if (composite.get(i)) continue;
            count++;
            for (long k = (long) i * i; k < n; k += i) composite.set((int) k);
        }
        return count;
    }

    private static int ackermann(int m, int n) {
        return m == 0 ? n + 1 : n == 0 ? ackermann(m - 1, 1) : ackermann(m - 1, ackermann(m, n - 1));
    }

    /** How many ways to write n as a sum, remembered in a table by value. */
    private static long partitions(int n, int largest, Hashtable known) {
        if (n == 0) return 1;
        if (n < 0 || largest == 0) return 0;
        Integer key = new Integer(n * 1000 + largest);
        Long value = (Long) known.get(key);
        if (value == null) {
            value = new Long(partitions(n, largest - 1, known) + partitions(n - largest, largest, known));
            known.put(key, value);
        }
        return value.longValue();
    }

    public static void main(String[] args) {
        byte[] abc = "abc".getBytes();
        Check.equal("CRC-32", hex(crc32("123456789".getBytes())), "cbf43926");
        Check.equal("MD5", md5(abc), "900150983cd24fb0d6963f7d28e17f72");
        Check.equal("MD5 of two blocks", md5("12345678901234567890123456789012345678901234567890123456789012345678901234567890".getBytes()), "57edf4a22be3c955ac49da2e2107b67a");
        Check.equal("SHA-1", sha1(abc), "a9993e364706816aba3e25717850c26c9cd0d89d");
        Check.equal("SHA-1 of two blocks", sha1("abcdbcdecdefdefgefghfghighijhijkijkljklmklmnlmnomnopnopq".getBytes()), "84983e441c3bd26ebaae4aa1f95129e5e54670f1");
        Check.equal("SHA-512", sha512(abc), "ddaf35a193617abacc417349ae20413112e6fa4e89a97ea20a9eeee64b55d39a2192992a274fc1a836ba3c23a3feebbd454d4423643ce80e2a9ac94fa54ca49f");
        Check.equal("Mersenne twister", twister(5489, 1), 3499211612L);
        Check.equal("Mersenne twister later", twister(5489, 10000), 4123659995L);
        Check.equal("planets", rounded(energy(0)) + " " + rounded(energy(1000)), "-0.169075164 -0.169087605");
        Check.equal("spectral norm", rounded(spectralNorm(100)), "1.274219991");
        Check.equal("flips", flips(7), "228 16");
        Check.equal("pi", pi(50), "31415926535897932384626433832795028841971693993751");
        Check.equal("distance", distance("kitten", "sitting"), 3);
        Check.equal("primes", primesBelow(100000), 9592);
        Check.equal("Ackermann", ackermann(2, 300), 603);
        Check.equal("partitions", partitions(200, 200, new Hashtable()), 3972999029388L);
        Check.done();
    }
}
