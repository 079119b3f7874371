// run:
// run: VORL_PROCESSOR_TYPE=4
// run: VORL_COMPILEOPT=NSCHEDULE
// What is read, changed and stored again at one place, and what only looks so; values that loops and branches hand on.
public class InPlace {
    static int total = 7;
    static int[] shared = {3, 1, 4, 1, 5, 9, 2, 6};
    int x = 5, y = 9;
    byte small = 120;
    volatile int seen = 2;
    InPlace next;

    void fields(int v) {
        x += v;
        y -= x;
        x = v - x;
        y = v + y;
        x ^= 0x55;
        y &= ~v;
        x |= y;
        x = x + x;
        seen++;
        small += v;
        total += x * y;
        x = x + (x = 3);
        next.y += y;
        next.x = x + 1;
    }

    static void elements(int[] a, int i, int k) {
        a[i] += k;
        a[i] = a[k] + 1;
        a[i++] -= i;
        a[i] = a[i] - a[k];
        a[i] = a[k] - a[i];
        a[k]++;
        a[k] = a[i] = a[k] ^ total--;
        int old = a[i];
        i = k;
        a[i] = old + 5;
    }

    // A handler finds what was stored, and the locals as they were.
    static int caught(InPlace o, int[] a, int i) {
        int done = 0;
        try {
            total++;
            done = 1;
            a[i] += 10;
            done = 2;
            o.x += done;
            done = 3;
        } catch (NullPointerException e) {
            done += 100;
        } catch (ArrayIndexOutOfBoundsException e) {
            done += 200;
        }
        return done;
    }

    // The table's element is read after the shift; the sums change places on the way round.
    static int mixed(int[] table, int n) {
        int word = -1, other = 1;
        for (int i = 0; i < n; i++) {
            word = table[(word ^ i) & 7] ^ word >>> 3;
            int last = other;
            other = table[i & 7] * word + last;
            if (i == 20) return last;
        }
        return word * 31 + other;
    }

    static double orbit(double a, double b, int n) {
        double x = 0, y = 0, far = 0;
        int i = 0;
        while (x * x + y * y < 4 && i++ < n) {
            double t = x * x - y * y + a;
            y = 2 * x * y + b;
            x = t;
            if (t > far) far = t;
        }
        return i + x - y + far;
    }

    static int choose(int v) {
        switch (v) {
            case 0: return v + 1;
            case 1: v += 5; break;
            case 2: case 3: v *= 3;
            case 4: v--; break;
            case 5: return -v;
        }
        return v;
    }

    public static void main(String[] args) {
        InPlace o = new InPlace();
        o.next = new InPlace();
        for (int v = -3; v < 9; v++) {
            o.fields(v);
            if (v == 2) o.next.next = o;
            System.out.println(o.x + " " + o.y + " " + o.small + " " + o.seen + " " + o.next.x + " " + o.next.y + " " + total);
        }
        int sum = 0;
        for (int i = 0; i < 7; i++)
            for (int k = 0; k < 8; k++) {
                elements(shared, i, k);
                for (int n = 0; n < 8; n++) sum = sum * 31 + shared[n];
            }
        System.out.println(sum + " " + total);
        System.out.println(caught(o, shared, 2) + " " + caught(null, shared, 3) + " " + caught(o, null, 3) + " "
                           + caught(o, shared, 8) + " " + total + " " + shared[3] + " " + o.x);
        for (int n = 0; n < 24; n += 5) System.out.println(mixed(shared, n));
        for (int n = 0; n < 5; n++) System.out.println(orbit(n * 0.2 - 0.5, 0.3 - n * 0.1, 40));
        for (int v = -1; v < 7; v++) System.out.println(choose(v));
    }
}
