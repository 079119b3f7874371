/** Shortest ways between the places of a map: nodes, edges, and a heap of those to visit next. */
public class Routes extends Kernel {
    static class Place {
        Road roads;
        int distance;
        int position;  // in the heap, or -1
        Place before;

        void connect(Place to, int length) { roads = new Road(to, length, roads); }
    }

    static class Road {
        final Place to;
        final int length;
        final Road next;

        Road(Place to, int length, Road next) {
            this.to = to;
            this.length = length;
            this.next = next;
        }
    }

    static class Heap {
        private final Place[] places;
        private int size;

        Heap(int capacity) { places = new Place[capacity]; }

        boolean isEmpty() { return size == 0; }

        private void put(Place place, int position) {
            places[position] = place;
            place.position = position;
        }

        /** A new place, or one that has come nearer. */
        void rise(Place place) {
            int position = place.position < 0 ? size++ : place.position;
            while (position > 0) {
                Place above = places[(position - 1) / 2];
                if (above.distance <= place.distance) break;
                put(above, position);
                position = (position - 1) / 2;
            }
            put(place, position);
        }

        Place removeNearest() {
            Place nearest = places[0];
            Place last = places[--size];
            int position = 0;
            while (true) {
                int child = 2 * position + 1;
                if (child >= size) break;
                if (child + 1 < size && places[child + 1].distance < places[child].distance) child++;
                if (last.distance <= places[child].distance) break;
                put(places[child], position);
                position = child;
            }
            put(last, position);
            nearest.position = -1;
            return nearest;
        }
    }

    private static final int SIZE = 30;
    private final Place[] places = new Place[SIZE * SIZE];

    Routes() {
        for (int i = 0; i < places.length; i++) places[i] = new Place();
        for (int i = 0; i < places.length; i++) {
            if (i % SIZE > 0) join(places[i - 1], places[i], 3 + i * 7 % 11);
            if (i >= SIZE) join(places[i - SIZE], places[i], 2 + i * 5 % 13);
            if (i % 17 == 0) join(places[i], places[i * 31 % places.length], 25);
        }
    }

    private static void join(Place a, Place b, int length) {
        a.connect(b, length);
        b.connect(a, length);
    }

    private void search(Place start) {
        for (int i = 0; i < places.length; i++) {
            places[i].distance = Integer.MAX_VALUE;
            places[i].position = -1;
        }
        start.distance = 0;
        start.before = null;
        Heap heap = new Heap(places.length);
        heap.rise(start);
        while (!heap.isEmpty()) {
            Place place = heap.removeNearest();
            for (Road road = place.roads; road != null; road = road.next) {
                int distance = place.distance + road.length;
                if (distance >= road.to.distance) continue;
                road.to.distance = distance;
                road.to.before = place;
                heap.rise(road.to);
            }
        }
    }

    int round() {
        int checksum = 0;
        for (int i = 0; i < 4; i++) {
            search(places[i * 211]);
            for (int k = 0; k < places.length; k += 40) {
                int steps = 0;
                for (Place at = places[k]; at != null; at = at.before) steps++;
                checksum = 31 * checksum + places[k].distance + steps;
            }
        }
        return checksum;
    }

    public static void main(String[] args) { new Routes().measure(args); }
}
