/**
 * Runs methods of generated classes: RunGenerated one|two CLASS:FIRST-LAST... Prints a line for each:
 * CLASS:NUMBER and checksum. With "two", there is a second thread, which does nothing.
 */
public class RunGenerated implements Runnable {
    public static void main(String[] args) throws Exception {
        if (args[0].equals("two")) {
            Thread other = new Thread(new RunGenerated());
            other.setDaemon(true);
            other.start();
        }
        for (int i = 1; i < args.length; i++) {
            int colon = args[i].indexOf(':'), dash = args[i].indexOf('-');
            String name = args[i].substring(0, colon);
            Generated tests = (Generated) Class.forName(name).newInstance();
            int first = Integer.parseInt(args[i].substring(colon + 1, dash));
            int last = Integer.parseInt(args[i].substring(dash + 1));
            for (int method = first; method <= last; method++) {
                Generated.start();
                for (int round = 0; round < tests.rounds(); round++) {
                    Generated.begin(round + method * 77);
                    try {
                        tests.test(method);
                    } catch (Throwable e) {
                        Generated.add(e);
                    }
                    Generated.end();
                    Generated.add(Generated.held(tests.getClass()));
                }
                System.out.println(name + ":" + method + " " + Integer.toHexString(Generated.sum()));
            }
        }
    }

    public synchronized void run() {
        try {
            wait();
        } catch (InterruptedException e) {
        }
    }
}
