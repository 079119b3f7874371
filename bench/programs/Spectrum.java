/** Finds the tones of a sound, mutes the quiet ones, and makes a sound again: complex numbers as objects. */
public class Spectrum extends Kernel {
    static final class Complex {
        final double re, im;

        Complex(double re, double im) {
            this.re = re;
            this.im = im;
        }

        Complex plus(Complex c) { return new Complex(re + c.re, im + c.im); }

        Complex minus(Complex c) { return new Complex(re - c.re, im - c.im); }

        Complex times(Complex c) { return new Complex(re * c.re - im * c.im, re * c.im + im * c.re); }

        double power() { return re * re + im * im; }
    }

    static class Transform {
        private final Complex[] roots;

        /** Of a power of two; `sign` is -1 for the way back. */
        Transform(int size, int sign) {
            roots = new Complex[size / 2];
            for (int i = 0; i < roots.length; i++) {
                double angle = sign * 2 * Math.PI * i / size;
                roots[i] = new Complex(Math.cos(angle), Math.sin(angle));
            }
        }

        Complex[] apply(Complex[] values) {
            Complex[] result = new Complex[values.length];
            fill(result, 0, values, 0, 1, values.length);
            return result;
        }

        private void fill(Complex[] to, int at, Complex[] from, int start, int step, int size) {
            if (size == 1) {
                to[at] = from[start];
                return;
            }
            int half = size / 2;
            fill(to, at, from, start, 2 * step, half);
            fill(to, at + half, from, start + step, 2 * step, half);
            for (int i = 0; i < half; i++) {
                Complex even = to[at + i];
                Complex odd = to[at + half + i].times(roots[i * step]);
                to[at + i] = even.plus(odd);
                to[at + half + i] = even.minus(odd);
            }
        }
    }

    private static final int SIZE = 256;
    private static final Complex ZERO = new Complex(0, 0);
    private final Transform there = new Transform(SIZE, 1);
    private final Transform back = new Transform(SIZE, -1);

    int round() {
        int checksum = 0;
        for (int tone = 1; tone <= 6; tone++) {
            Complex[] sound = new Complex[SIZE];
            for (int i = 0; i < SIZE; i++) sound[i] = new Complex(i * tone % 32 - 16 + i % 3, 0);
            Complex[] tones = there.apply(sound);
            for (int i = 0; i < SIZE; i++) {
                if (tones[i].power() < 40000) tones[i] = ZERO;
            }
            Complex[] muted = back.apply(tones);
            for (int i = 0; i < SIZE; i++) checksum = 31 * checksum + (int) (muted[i].re / SIZE * 100);
        }
        return checksum;
    }

    public static void main(String[] args) { new Spectrum().measure(args); }
}
