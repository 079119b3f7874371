/**
 * Runs generated classes, or single methods of them given as CLASS:NUMBER. Prints a line for each:
 * CLASS:NUMBER and checksum.
 */
public class RunGenerated {
    public static void main(String[] args) throws Exception {
        for (int i = 0; i < args.length; i++) {
            int colon = args[i].indexOf(':');
            String name = colon < 0 ? args[i] : args[i].substring(0, colon);
            Generated tests = (Generated) Class.forName(name).newInstance();
            int first = colon < 0 ? 0 : Integer.parseInt(args[i].substring(colon + 1));
            int end = colon < 0 ? tests.count() : first + 1;
            for (int method = first; method < end; method++) {
                Generated.start();
                try {
                    tests.test(method);
                } catch (Throwable e) {
                    Generated.add(e);
                }
                System.out.println(name + ":" + method + " " + Integer.toHexString(Generated.end()));
            }
        }
    }
}
