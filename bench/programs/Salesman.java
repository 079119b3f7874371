/** Shortens a tour through many cities by chance and patience. */
public class Salesman extends Kernel {
    static class City {
        private final double x, y;

        City(double x, double y) {
            this.x = x;
            this.y = y;
        }

        double distance(City to) {
            double dx = x - to.x;
            double dy = y - to.y;
            return Math.sqrt(dx * dx + dy * dy);
        }
    }

    static class Dice {
        private int seed = 4711;

        double roll() {
            seed = seed * 1664525 + 1013904223;
            return (seed >>> 8) / 16777216.0;
        }

        int below(int limit) { return (int) (roll() * limit); }
    }

    static class Tour {
        private final City[] cities;

        Tour(City[] cities) { this.cities = cities; }

        private City at(int i) { return cities[i == cities.length ? 0 : i]; }

        double length() {
            double sum = 0;
            for (int i = 0; i < cities.length; i++) sum += at(i).distance(at(i + 1));
            return sum;
        }

        /** How much longer it becomes when the part from first to last is travelled backwards. */
        double cost(int first, int last) {
            City before = at(first - 1);
            City after = at(last + 1);
            return before.distance(cities[last]) + cities[first].distance(after)
                - before.distance(cities[first]) - cities[last].distance(after);
        }

        void turn(int first, int last) {
            for (; first < last; first++, last--) {
                City city = cities[first];
                cities[first] = cities[last];
                cities[last] = city;
            }
        }
    }

    int round() {
        Dice dice = new Dice();
        City[] cities = new City[60];
        for (int i = 0; i < cities.length; i++) cities[i] = new City(100 * dice.roll(), 100 * dice.roll());
        Tour tour = new Tour(cities);
        double before = tour.length();
        for (double heat = 20; heat > 0.05; heat *= 0.999) {
            int first = 1 + dice.below(cities.length - 1);
            int last = 1 + dice.below(cities.length - 1);
            if (first >= last) continue;
            double cost = tour.cost(first, last);
            if (cost < 0 || cost < heat * dice.roll()) tour.turn(first, last);
        }
        return (int) (before * 1000) + 31 * (int) (tour.length() * 1000);
    }

    public static void main(String[] args) { new Salesman().measure(args); }
}
