// run: VORL_COMPILEOPT=NINLINING
// run:

/**
 * Monitors of objects that others may know, however they got there. Each call of `add` wakes the waiters of the object that
 * lies in `known`, which only who holds its monitor may do. What is passed to a method that is not final counts as known.
 */
public class OwnObjects {
    static Box known;
    static int once = 1;  // what loops call is inlined
    static Box[] boxes = new Box[2];

    static class Box {
        int sum;
        Box other;

        Box() {}
        Box(Box other) { this.other = other; }
        Box(int sum) { this.sum = sum; known = this; }

        final synchronized Box add(int n) {
            sum += n;
            if (known != null) known.notify();
            return this;
        }
        final synchronized int sum() { return sum; }

        final Box self() { return sum == 0 ? this : other; }
        final void show() { known = this; }
        final void showLater(int depth) { if (depth > 0) showLater(depth - 1); else show(); }
        final void showIn(Box holder) { holder.other = self(); }
        final void showThrough(Shower shower) { shower.show(this); }
        final void showInLoop() {
            Box next = null;
            for (int i = 0; i < 3; i++) {
                if (i == 2) known = next;
                next = this;
            }
        }
        final void showElement(boolean first) { boxes[first ? 0 : 1] = first ? this : other; }
        /** Lies below more than 64 words of the operand stack, all of them references, before it is passed on. */
        static void showFromBelow(Box shown, Box o) {
            showFirst(shown, last(o, o, o, o, o, o, o, last(o, o, o, o, o, o, o, last(o, o, o, o, o, o, o,
                   last(o, o, o, o, o, o, o, last(o, o, o, o, o, o, o, last(o, o, o, o, o, o, o,
                   last(o, o, o, o, o, o, o, last(o, o, o, o, o, o, o, last(o, o, o, o, o, o, o,
                   last(o, o, o, o, o, o, o, o)))))))))));
        }
        static void showFirst(Box shown, Box other) { known = shown; }
        final void showTo(Box that) { that.take(this); }
        void take(Box that) {}
        final void raise() { throw new Raised(this); }
        final int look(Box that) { return that == this || other == that ? sum : -1; }
    }

    static class Raised extends RuntimeException {
        final Box box;
        Raised(Box box) { this.box = box; }
    }

    interface Shower { void show(Box box); }
    static class StaticShower implements Shower {
        public void show(Box box) { known = box; }
    }

    static class Leaf extends Box {
        Leaf() { super(5); }
        void take(Box that) { known = that; }
    }

    static Box same(Box box) { return box; }
    static Box last(Box a, Box b, Box c, Box d, Box e, Box f, Box g, Box h) { return h; }
    static Box either(boolean first, Box a, Box b) { return first ? a : b; }

    static int stored() {
        Box b = new Box(); known = b;
        for (int i = 0; i < once; i++) b.add(1);
        return b.sum();
    }
    static int storedBefore() { Box b = new Box(); for (int i = 0; i < 3; i++) { b.add(i); known = b; } return b.sum(); }
    static int constructed() {
        Box b = new Box(4);
        for (int i = 0; i < once; i++) b.add(1);
        return b.sum();
    }
    static int constructedAbove() {
        Leaf b = new Leaf();
        for (int i = 0; i < once; i++) b.add(1);
        return b.sum();
    }
    static int shown() {
        Box b = new Box(); b.show();
        for (int i = 0; i < once; i++) b.add(1);
        return b.sum();
    }
    static int shownDeep() {
        Box b = new Box(); b.showLater(2);
        for (int i = 0; i < once; i++) b.add(1);
        return b.sum();
    }
    static int shownInLoop() {
        Box b = new Box(); b.showInLoop();
        for (int i = 0; i < once; i++) b.add(1);
        return b.sum();
    }
    static int shownThrough() {
        Box b = new Box(); b.showThrough(new StaticShower());
        for (int i = 0; i < once; i++) b.add(1);
        return b.sum();
    }
    static int shownToSubclass() {
        Box b = new Box(); b.showTo(new Leaf());
        for (int i = 0; i < once; i++) b.add(1);
        return b.sum();
    }
    static int shownElement() {
        Box b = new Box(); b.showElement(true); known = boxes[0];
        for (int i = 0; i < once; i++) b.add(1);
        return b.sum();
    }
    static int shownFromBelow() {
        Box b = new Box(); Box.showFromBelow(b, null);
        for (int i = 0; i < once; i++) b.add(1);
        return b.sum();
    }
    static int cameBack() {
        Box b = new Box(); known = b.self();
        for (int i = 0; i < once; i++) b.add(1);
        return b.sum();
    }
    static int cameBackTwice() {
        Box b = new Box(); Box c = same(same(b)); known = c;
        for (int i = 0; i < once; i++) b.add(1);
        return b.sum();
    }
    static int mixed(boolean first, Box given) {
        Box b = new Box(), c = either(first, b, given);
        known = c;
        for (int i = 0; i < once; i++) c.add(1);
        return b.sum() * 10 + given.sum();
    }
    static int chosen(boolean first, Box given) {
        Box b = first ? new Box() : given;
        if (!first) known = b;
        for (int i = 0; i < once; i++) b.add(1);
        return b.sum();
    }
    static int inField() {
        Box holder = new Box(), b = new Box();
        b.showIn(holder);
        known = holder.other;
        for (int i = 0; i < once; i++) b.add(1);
        return b.sum();
    }
    static int inNewObject() {
        Box b = new Box(), holder = new Box(b); known = holder.other;
        for (int i = 0; i < once; i++) b.add(1);
        return b.sum();
    }
    static int thrown() {
        Box b = new Box();
        try {
            b.raise();
        } catch (Raised e) {
            known = e.box;
        }
        for (int i = 0; i < once; i++) b.add(1);
        return b.sum();
    }
    static int seenByHandler(int[] cells, int at) {
        Box b = new Box();
        try {
            b.add(1);
            cells[at]++;
            b = new Box();
            cells[at + 1]++;
        } catch (ArrayIndexOutOfBoundsException e) {
            known = b;
        }
        for (int i = 0; i < once; i++) b.add(1);
        return b.sum();
    }
    static int ofAnotherRound() {
        Box old = null;
        int sum = 0;
        for (int i = 0; i < 4; i++) {
            Box b = new Box();
            if (old != null) { known = old; old.add(i); sum += old.sum(); }
            known = null;
            old = b;
        }
        return sum;
    }

    /** Nobody else knows these. */
    static int own(int n) {
        Box b = new Box(), c = new Box(b);
        for (int i = 0; i < n; i++) {
            b.add(i);
            c.add(b.sum()).add(b.look(c));
        }
        return c.sum();
    }
    static String text(int n) {
        StringBuffer text = new StringBuffer();
        for (int i = 0; i < n; i++) text.append(i).append(',').append((Object) null).append(i % 2 == 0);
        return text.reverse().append("." + n + text.length()).toString();
    }

    static void check(String what, int actual, int expected) {
        known = null;
        Check.equal(what, actual, expected);
    }

    static void waitUnheld() {
        Box b = new Box();
        String caught = "nothing";
        try {
            b.add(1);
            b.notify();
        } catch (IllegalMonitorStateException e) {
            caught = "refused";
        }
        Check.equal("notify outside", caught, "refused");
    }

    /** Called by no loop: what loops call takes in the methods that show the objects. */
    private static void checkAll() {
        check("stored", stored(), 1);
        check("stored before", storedBefore(), 3);
        check("constructed", constructed(), 5);
        check("constructed above", constructedAbove(), 6);
        check("shown", shown(), 1);
        check("shown deep", shownDeep(), 1);
        check("shown in loop", shownInLoop(), 1);
        check("shown through", shownThrough(), 1);
        check("shown to subclass", shownToSubclass(), 1);
        check("shown element", shownElement(), 1);
        check("shown from below", shownFromBelow(), 1);
        check("came back", cameBack(), 1);
        check("came back twice", cameBackTwice(), 1);
        Box given = new Box();
        check("mixed", mixed(true, given), 10);
        check("mixed", mixed(false, given), 1);
        check("chosen", chosen(true, given), 1);
        check("chosen", chosen(false, given), 2);
        check("in field", inField(), 1);
        check("in new object", inNewObject(), 1);
        check("thrown", thrown(), 1);
        check("seen by handler", seenByHandler(new int[1], 0), 1);
        check("seen by handler", seenByHandler(new int[1], 1), 2);
        check("another round", ofAnotherRound(), 6);
        check("own", own(5), 15);
        Check.equal("text", text(3), "eurtllun,2eslafllun,1eurtllun,0.331");
        waitUnheld();
    }

    public static void main(String[] args) {
        checkAll();
        checkAll();
        Check.done();
    }
}
