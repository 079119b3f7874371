// run:
// run: VORL_COMPILEOPT=NQSYNCOPT
// Buffers that leave the method which makes them, each on another way: whoever appends to one must wait while another
// thread holds its monitor. That thread sets `done` before it lets go.
public class Unshared {
    static Object shared;
    static Object[] places = new Object[2];
    Object field;
    static volatile boolean holds, done;

    static class Holder extends Thread {
        Object monitor;
        public void run() {
            synchronized (monitor) {
                holds = true;
                try {
                    Thread.sleep(20);
                } catch (InterruptedException e) {
                }
                done = true;
            }
        }
    }

    // Another thread takes the monitor, then this returns.
    static void hold(Object monitor) {
        holds = done = false;
        Holder holder = new Holder();
        holder.monitor = monitor;
        holder.start();
        while (!holds) Thread.yield();
    }
    static void holdShared() { hold(shared); }
    static void keep(Object o) { shared = o; }

    static boolean byStatic() {
        StringBuffer b = new StringBuffer();
        shared = b;
        holdShared();
        for (int i = 0; i < 3; i++) b.append('x');
        return done;
    }
    boolean byField() {
        StringBuffer b = new StringBuffer();
        field = b;
        hold(field);
        for (int i = 0; i < 3; i++) b.append('x');
        return done;
    }
    static boolean byArray() {
        StringBuffer b = new StringBuffer();
        places[1] = b;
        hold(places[1]);
        for (int i = 0; i < 3; i++) b.append('x');
        return done;
    }
    static boolean byArgument() {
        StringBuffer b = new StringBuffer();
        keep(b);
        holdShared();
        for (int i = 0; i < 3; i++) b.append('x');
        return done;
    }
    static boolean byResult() {
        StringBuffer b = new StringBuffer("a"), same = b.append("text").append('c').append(7);
        shared = same;
        holdShared();
        for (int i = 0; i < 3; i++) b.append('x');
        return done;
    }
    static boolean byAnotherName(boolean other) {
        StringBuffer a = new StringBuffer(), b = new StringBuffer(), c = other ? a : b;
        b.append('y');
        hold(c);
        for (int i = 0; i < 3; i++) a.append('x');
        b.append('x');
        return done;
    }
    static boolean inAnEarlierRound() {
        StringBuffer b = new StringBuffer(), last = b;
        for (int i = 0; i < 3; i++) {
            if (i == 2) holdShared();
            last.append('x');
            if (i == 0) shared = last;
        }
        return done;
    }
    static boolean fromElsewhere(boolean own) {
        StringBuffer b = own ? new StringBuffer() : (StringBuffer) shared;
        holdShared();
        for (int i = 0; i < 3; i++) b.append('x');
        return done;
    }
    static boolean inAHandler() {
        StringBuffer b = new StringBuffer();
        try {
            b.append('a');
            places[b.length() + 5] = b;
        } catch (ArrayIndexOutOfBoundsException e) {
            shared = b;
        }
        holdShared();
        for (int i = 0; i < 3; i++) b.append('x');
        return done;
    }
    static int stays() {
        StringBuffer b = new StringBuffer();
        for (int i = 0; i < 100; i++) b.append((char) ('a' + i % 26)).append(i).append("text");
        b.setLength(b.length() - 3);
        return b.toString().hashCode() + b.length();
    }

    public static void main(String[] args) {
        System.out.println(byStatic() + " " + new Unshared().byField() + " " + byArray() + " " + byArgument() + " " + byResult());
        System.out.println(byAnotherName(true) + " " + byAnotherName(false) + " " + inAnEarlierRound() + " " + inAHandler());
        shared = new StringBuffer();
        System.out.println(fromElsewhere(false) + " " + stays());
    }
}
