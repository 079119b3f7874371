/** Customers arrive at a post office, wait, and are served: events in a heap, in the order of their times. */
public class PostOffice extends Kernel {
    abstract static class Event {
        final int time;

        Event(int time) { this.time = time; }

        abstract void happen(Office office);
    }

    static class Arrival extends Event {
        Arrival(int time) { super(time); }

        void happen(Office office) {
            office.queue.append(new Customer(time));
            office.callNext(time);
            if (++office.customers < 2000) office.agenda.add(new Arrival(time + office.random(12)));
        }
    }

    static class Departure extends Event {
        private final Counter counter;

        Departure(int time, Counter counter) {
            super(time);
            this.counter = counter;
        }

        void happen(Office office) {
            counter.busy = false;
            office.callNext(time);
        }
    }

    static class Agenda {
        private Event[] events = new Event[8];
        private int size;

        boolean isEmpty() { return size == 0; }

        void add(Event event) {
            if (size == events.length) {
                Event[] more = new Event[2 * size];
                System.arraycopy(events, 0, more, 0, size);
                events = more;
            }
            int place = size++;
            while (place > 0 && event.time < events[(place - 1) / 2].time) {
                events[place] = events[(place - 1) / 2];
                place = (place - 1) / 2;
            }
            events[place] = event;
        }

        Event next() {
            Event first = events[0];
            Event last = events[--size];
            int place = 0;
            while (2 * place + 1 < size) {
                int child = 2 * place + 1;
                if (child + 1 < size && events[child + 1].time < events[child].time) child++;
                if (last.time <= events[child].time) break;
                events[place] = events[child];
                place = child;
            }
            events[place] = last;
            return first;
        }
    }

    static class Customer {
        final int arrived;
        Customer behind;

        Customer(int arrived) { this.arrived = arrived; }
    }

    static class Queue {
        private Customer first, last;

        boolean isEmpty() { return first == null; }

        void append(Customer customer) {
            if (first == null)
                first = customer;
            else
                last.behind = customer;
            last = customer;
        }

        Customer remove() {
            Customer customer = first;
            first = customer.behind;
            return customer;
        }
    }

    static class Counter {
        final int slowness;
        boolean busy;
        int served;

        Counter(int slowness) { this.slowness = slowness; }
    }

    static class Office {
        final Agenda agenda = new Agenda();
        final Queue queue = new Queue();
        final Counter[] counters = new Counter[5];
        int customers, waited, seed = 1;

        Office() {
            for (int i = 0; i < counters.length; i++) counters[i] = new Counter(20 + 3 * i);
        }

        int random(int limit) {
            seed = seed * 1103515245 + 12345;
            return (seed >>> 16) % limit;
        }

        void callNext(int time) {
            for (int i = 0; i < counters.length && !queue.isEmpty(); i++) {
                Counter counter = counters[i];
                if (counter.busy) continue;
                waited += time - queue.remove().arrived;
                counter.busy = true;
                counter.served++;
                agenda.add(new Departure(time + 1 + random(counter.slowness), counter));
            }
        }
    }

    int round() {
        Office office = new Office();
        office.agenda.add(new Arrival(0));
        int time = 0;
        while (!office.agenda.isEmpty()) {
            Event event = office.agenda.next();
            time = event.time;
            event.happen(office);
        }
        int checksum = 31 * time + office.waited;
        for (int i = 0; i < office.counters.length; i++) checksum = 31 * checksum + office.counters[i].served;
        return checksum;
    }

    public static void main(String[] args) { new PostOffice().measure(args); }
}
