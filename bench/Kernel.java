/** Some work that is done in equal rounds, so that the time of one can be compared with the same work in C. */
public abstract class Kernel {
    /** Does the same each time, and answers its checksum. */
    abstract int round();

    /**
     * Prints the checksum of one round. With arguments SAMPLES and MILLIS it goes on to print, as often as asked,
     * how many nanoseconds a round takes, on the average of as many as fill the time. What is done only once is
     * left out.
     */
    void measure(String[] args) {
        int checksum = round();
        System.out.println(checksum);
        if (args.length == 0) return;
        int samples = Integer.parseInt(args[0]);
        int millis = Integer.parseInt(args[1]);
        round();
        for (int i = 0; i < samples; i++) System.out.println(sample(checksum, millis));
    }

    private long sample(int checksum, int millis) {
        int rounds = 0;
        long start = System.currentTimeMillis();
        long spent;
        do {
            if (round() != checksum) throw new IllegalStateException("a later round has another checksum");
            rounds++;
            spent = System.currentTimeMillis() - start;
        } while (spent < millis);
        return spent * 1000000 / rounds;
    }
}
