/** Five philosophers share five forks, and each needs two of them to eat. Nobody starves. */
public class Philosophers extends Thread {
    private static final String[] NAMES = {"Hypatia", "Laozi", "Averroes", "Hannah", "Diogenes"};

    private final Object firstFork;
    private final Object secondFork;
    private final int meals;
    private int eaten;

    private Philosophers(String name, Object firstFork, Object secondFork, int meals) {
        super(name);
        this.firstFork = firstFork;
        this.secondFork = secondFork;
        this.meals = meals;
    }

    public void run() {
        while (eaten < meals) {
            synchronized (firstFork) {
                synchronized (secondFork) { eaten++; }
            }
            Thread.yield();  // thinks
        }
    }

    public static void main(String[] args) throws InterruptedException {
        int meals = args.length > 0 ? Integer.parseInt(args[0]) : 1000;
        int n = NAMES.length;
        Object[] forks = new Object[n];
        for (int i = 0; i < n; i++) forks[i] = new Object();
        Philosophers[] table = new Philosophers[n];
        for (int i = 0; i < n; i++) {
            // All take the fork with the lower number first: so they never wait for each other in a circle.
            int right = (i + 1) % n;
            table[i] =
                new Philosophers(NAMES[i], forks[Math.min(i, right)], forks[Math.max(i, right)], meals);
            table[i].start();
        }
        for (int i = 0; i < n; i++) {
            table[i].join();
            System.out.println(table[i].getName() + " has eaten " + table[i].eaten + " times");
        }
    }
}
