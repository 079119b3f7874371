/** Looks along rays at balls on a floor, with shadows and mirrors. */
public class Rays extends Kernel {
    static class Vector {
        final double x, y, z;

        Vector(double x, double y, double z) {
            this.x = x;
            this.y = y;
            this.z = z;
        }

        Vector plus(Vector v) { return new Vector(x + v.x, y + v.y, z + v.z); }

        Vector minus(Vector v) { return new Vector(x - v.x, y - v.y, z - v.z); }

        Vector times(double f) { return new Vector(x * f, y * f, z * f); }

        double dot(Vector v) { return x * v.x + y * v.y + z * v.z; }

        Vector unit() { return times(1 / Math.sqrt(dot(this))); }
    }

    static class Ray {
        final Vector from, direction;

        Ray(Vector from, Vector direction) {
            this.from = from;
            this.direction = direction;
        }

        Vector at(double distance) { return from.plus(direction.times(distance)); }
    }

    abstract static class Body {
        final double mirror;

        Body(double mirror) { this.mirror = mirror; }

        /** How far away the ray meets it; at most 0 when it does not. */
        abstract double distance(Ray ray);

        abstract Vector normal(Vector point);

        abstract double brightness(Vector point);
    }

    static class Ball extends Body {
        private final Vector center;
        private final double radius;

        Ball(double x, double y, double z, double radius) {
            super(0.4);
            center = new Vector(x, y, z);
            this.radius = radius;
        }

        double distance(Ray ray) {
            Vector way = center.minus(ray.from);
            double middle = way.dot(ray.direction);
            double d = middle * middle - way.dot(way) + radius * radius;
            return d <= 0 ? 0 : middle - Math.sqrt(d);
        }

        Vector normal(Vector point) { return point.minus(center).times(1 / radius); }

        double brightness(Vector point) { return 0.9; }
    }

    static class Floor extends Body {
        private static final Vector UP = new Vector(0, 1, 0);

        Floor() { super(0); }

        double distance(Ray ray) { return ray.direction.y >= 0 ? 0 : -ray.from.y / ray.direction.y; }

        Vector normal(Vector point) { return UP; }

        double brightness(Vector point) {
            return ((int) Math.floor(point.x) + (int) Math.floor(point.z) & 1) == 0 ? 0.3 : 0.8;
        }
    }

    static class Scene {
        private final Body[] bodies = new Body[7];
        private final Vector sun = new Vector(-1, 2, -1).unit();

        Scene() {
            bodies[0] = new Floor();
            for (int i = 1; i < bodies.length; i++) bodies[i] = new Ball(2 * i - 7, 1 + i % 2, 6 + i % 3, 1);
        }

        private boolean isLit(Vector point) {
            Ray ray = new Ray(point, sun);
            for (int i = 0; i < bodies.length; i++) {
                if (bodies[i].distance(ray) > 1e-6) return false;
            }
            return true;
        }

        double look(Ray ray, int depth) {
            Body nearest = null;
            double least = 1e9;
            for (int i = 0; i < bodies.length; i++) {
                double distance = bodies[i].distance(ray);
                if (distance > 1e-6 && distance < least) {
                    least = distance;
                    nearest = bodies[i];
                }
            }
            if (nearest == null) return 0.5 + 0.5 * ray.direction.y;
            Vector point = ray.at(least);
            Vector normal = nearest.normal(point);
            double light = isLit(point) ? 0.2 + 0.8 * Math.max(0, normal.dot(sun)) : 0.2;
            double seen = light * nearest.brightness(point);
            if (nearest.mirror == 0 || depth == 0) return seen;
            Vector back = ray.direction.minus(normal.times(2 * normal.dot(ray.direction)));
            return seen * (1 - nearest.mirror) + nearest.mirror * look(new Ray(point, back), depth - 1);
        }
    }

    int round() {
        Scene scene = new Scene();
        Vector eye = new Vector(0, 2, -4);
        int checksum = 0;
        for (int y = 0; y < 24; y++) {
            for (int x = 0; x < 32; x++) {
                Vector direction = new Vector((x - 16) / 16.0, (12 - y) / 16.0, 1).unit();
                checksum = 31 * checksum + (int) (255 * scene.look(new Ray(eye, direction), 3));
            }
        }
        return checksum;
    }

    public static void main(String[] args) { new Rays().measure(args); }
}
