/** The Mandelbrot set in characters: the darker a place, the longer its point stays near. */
public class Mandelbrot {
    private static final String SHADES = " .:-=+*#%@";
    private static final int STEPS = 1000;

    private static int stepsToEscape(double a, double b) {
        double x = 0;
        double y = 0;
        int steps = 0;
        for (; steps < STEPS && x * x + y * y < 4; steps++) {
            double next = x * x - y * y + a;
            y = 2 * x * y + b;
            x = next;
        }
        return steps;
    }

    public static void main(String[] args) {
        int width = args.length > 0 ? Integer.parseInt(args[0]) : 78;
        int height = width * 2 / 5;
        for (int row = 0; row < height; row++) {
            StringBuffer line = new StringBuffer();
            for (int i = 0; i < width; i++) {
                int steps = stepsToEscape(3.0 * i / width - 2.2, 2.4 * row / height - 1.2);
                int shade = 0;
                for (int left = steps; left > 1; left /= 2) shade++;  // one more for twice the steps
                line.append(SHADES.charAt(Math.min(shade, SHADES.length() - 1)));
            }
            System.out.println(line);
        }
    }
}
