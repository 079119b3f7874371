/** Stores into arrays whose declared class, made class and values all differ. */
public class ElementStores {
    interface Named {}
    static class Animal implements Named {
        Animal[] group() { return new Animal[] {null, this}; }
    }
    static class Dog extends Animal {}
    static final class Cat extends Animal {}
    /** Loaded once the stores below have been compiled. */
    static class Fox extends Animal {
        Animal[] group() { return new Fox[] {null, this}; }
    }
    /** The first that extends a dog. */
    static class Puppy extends Dog {
        Animal[] group() { return new Puppy[] {null, this}; }
    }

    static Animal[] field = new Animal[2], other;

    static String kind(Object o) {
        if (o == null) return "null";
        String name = o.getClass().getName();
        return name.substring(name.lastIndexOf('$') + 1);
    }

    static void animal(Animal[] a, Animal o) { a[0] = o; }
    static void dog(Dog[] a, Dog o) { a[0] = o; }
    static void cat(Cat[] a, Cat o) { a[0] = o; }
    static double weigh(Dog[] a, Dog o, double weight) {
        double square = weight * weight;
        a[0] = o;
        return square + weight;
    }
    static void named(Named[] a, Named o) { a[0] = o; }
    static void object(Object[] a, Object o) { a[0] = o; }
    static void row(Animal[][] a, Animal[] o) { a[0] = o; }
    static void ints(Object[] a, int[] o) { a[0] = o; }
    static void fromField(Animal o) { field[1] = o; }
    static void cast(Animal[] a, Object o) { a[0] = (Dog) o; }
    static void fresh(Animal[] a) { a[0] = new Cat(); }
    /** The array waits on the stack while the value is chosen, or is chosen itself. */
    static void chosen(Animal[] a, Animal o) { a[0] = o instanceof Dog ? new Cat() : o; }
    static void among(Animal[] a, Dog[] dogs, Animal o) { (o == null ? dogs : a)[0] = o instanceof Dog ? o : new Cat(); }

    /** The declared class changes from round to round. */
    static int rounds(Animal[] animals, Dog[] dogs, Animal o) {
        Object[] a = animals;
        int refused = 0;
        for (int i = 0; i < 6; i++) {
            try {
                a[1] = o;
            } catch (ArrayStoreException e) {
                refused = refused * 10 + i;
            }
            a = i % 2 == 0 ? (Object[]) dogs : animals;
        }
        return refused;
    }

    /** What stands before the store has happened, what stands behind it has not. */
    static String order(Animal[] a, Animal o) {
        int steps = 0;
        try {
            steps++;
            a[steps++] = o;
            steps = 10;
        } catch (ArrayStoreException e) {
            return "refused after " + steps + ", " + kind(a[1]);
        } catch (RuntimeException e) {
            return kind(e) + " after " + steps;
        }
        return "stored";
    }

    /** What was in an array fits there again, but not into each other one that takes its place. */
    static void moved(Animal[] a, Animal[] other, boolean same) {
        Animal o = a[1];
        if (!same) a = other;
        a[0] = o;
    }
    static void between() {
        Animal o = other[1];
        field[0] = o;
    }
    static void itself(Object[] a) {
        a = (Object[]) a[0];
        a[0] = a;
    }

    static void attempt(String what, int test, Object[] a, Object o) {
        String answer = "takes";
        try {
            switch (test) {
                case 0: animal((Animal[]) a, (Animal) o); break;
                case 1: dog((Dog[]) a, (Dog) o); break;
                case 2: cat((Cat[]) a, (Cat) o); break;
                case 3: named((Named[]) a, (Named) o); break;
                case 4: object(a, o); break;
                case 5: row((Animal[][]) a, (Animal[]) o); break;
                case 6: ints(a, (int[]) o); break;
                case 7: field = (Animal[]) a; fromField((Animal) o); break;
                case 8: cast((Animal[]) a, o); break;
                case 9: fresh((Animal[]) a); break;
                case 10: chosen((Animal[]) a, (Animal) o); break;
                case 11: if (weigh((Dog[]) a, (Dog) o, 1.5) != 3.75) answer = "loses the weight of"; break;
                case 12: moved(new Animal[] {null, (Animal) o}, (Animal[]) a, false); break;
                case 13: field = (Animal[]) a; other = new Animal[] {null, (Animal) o}; between(); break;
                case 14: moved((Animal[]) a, null, true); break;
                case 15: itself(new Object[] {a}); break;
                default: among((Animal[]) a, new Dog[2], (Animal) o);
            }
        } catch (RuntimeException e) {
            answer = kind(e);
        }
        System.out.println(what + ": " + kind(a) + " " + answer + " " + kind(o) + ", holds " + kind(a[0]));
    }

    static void all(Animal other, Animal[] others) {
        Object[][] arrays = {new Animal[2], new Dog[2], new Cat[2], new Named[2], new Object[2], others,
            new Animal[2][], new Dog[2][], new Cat[2][], new int[2][], new String[2]};
        Object[] values = {null, new Animal(), new Dog(), new Cat(), other, new Animal[1], new Dog[1], new int[1],
            "text"};
        for (int test = 0; test < 17; test++)
            for (int i = 0; i < arrays.length; i++)
                for (int k = 0; k < values.length; k++) attempt("" + test, test, arrays[i], values[k]);
        System.out.println(rounds(new Animal[2], new Dog[2], new Cat()) + " " + rounds(new Animal[2], new Dog[2], other));
        System.out.println(order(new Animal[2], other) + ", " + order(new Dog[2], other) + ", " + order(new Dog[1], other)
            + ", " + order(null, other) + ", " + order(new Dog[2], null));
    }

    public static void main(String[] args) throws Exception {
        all(new Dog(), new Dog[2]);
        // From here on another class can be among the animals.
        Animal fox = (Animal) Class.forName("ElementStores$Fox").newInstance();
        all(fox, fox.group());
        Animal puppy = (Animal) Class.forName("ElementStores$Puppy").newInstance();
        all(puppy, puppy.group());
    }
}
