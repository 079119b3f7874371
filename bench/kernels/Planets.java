/** Bodies that attract each other: doubles in the fields of objects, square roots and quotients. */
public class Planets extends Kernel {
    static class Body {
        double x, y, z, vx, vy, vz, mass;

        Body(int i) {
            x = 3.5 * i - 4;
            y = 7.25 - 1.5 * i * i;
            z = 0.125 * i;
            vx = 0.25 * i;
            vy = -0.375 * i;
            vz = 0.0625;
            mass = i == 0 ? 40 : 0.5 / i;
        }
    }

    private static void attract(Body a, Body b, double time) {
        double dx = a.x - b.x;
        double dy = a.y - b.y;
        double dz = a.z - b.z;
        double square = dx * dx + dy * dy + dz * dz;
        double force = time / (square * Math.sqrt(square));
        a.vx -= dx * b.mass * force;
        a.vy -= dy * b.mass * force;
        a.vz -= dz * b.mass * force;
        b.vx += dx * a.mass * force;
        b.vy += dy * a.mass * force;
        b.vz += dz * a.mass * force;
    }

    private static void advance(Body[] bodies, double time) {
        for (int i = 0; i < bodies.length; i++) {
            for (int k = i + 1; k < bodies.length; k++) attract(bodies[i], bodies[k], time);
        }
        for (int i = 0; i < bodies.length; i++) {
            Body body = bodies[i];
            body.x += time * body.vx;
            body.y += time * body.vy;
            body.z += time * body.vz;
        }
    }

    int round() {
        Body[] bodies = new Body[5];
        for (int i = 0; i < bodies.length; i++) bodies[i] = new Body(i);
        for (int i = 0; i < 200; i++) advance(bodies, 0.01);
        double sum = 0;
        for (int i = 0; i < bodies.length; i++) sum += bodies[i].x + 2 * bodies[i].y + 3 * bodies[i].z;
        return (int) (sum * 1000000);
    }

    public static void main(String[] args) { new Planets().measure(args); }
}
