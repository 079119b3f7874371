/** Objects that move: reads and writes of fields, and small methods. */
public class Particles extends Kernel {
    private static final int WIDTH = 1000;
    private final Particle[] particles = new Particle[100];

    static class Particle {
        int x, y, dx, dy, bounces;

        void place(int i) {
            x = 7 * i;
            y = 9 * i;
            dx = i % 11 - 5;
            dy = i % 13 - 6;
            bounces = 0;
        }

        void move() {
            x += dx;
            y += dy;
            if (x < 0 || x > WIDTH) {
                dx = -dx;
                bounces++;
            }
            if (y < 0 || y > WIDTH) {
                dy = -dy;
                bounces++;
            }
        }

        int energy() { return dx * dx + dy * dy; }
    }

    Particles() {
        for (int i = 0; i < particles.length; i++) particles[i] = new Particle();
    }

    int round() {
        for (int i = 0; i < particles.length; i++) particles[i].place(i);
        int energy = 0;
        for (int step = 0; step < 1000; step++) {
            for (int i = 0; i < particles.length; i++) {
                particles[i].move();
                energy += particles[i].energy();
            }
        }
        int checksum = energy;
        for (int i = 0; i < particles.length; i++) {
            Particle p = particles[i];
            checksum = 31 * checksum + p.x * p.y + p.bounces;
        }
        return checksum;
    }

    public static void main(String[] args) { new Particles().measure(args); }
}
