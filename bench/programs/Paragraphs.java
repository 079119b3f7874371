import java.util.StringTokenizer;
import java.util.Vector;

/** Sets a text in lines of equal width, with a heading, and quotes in narrower lines. */
public class Paragraphs extends Kernel {
    static class Line {
        private final Vector words = new Vector();
        private int width;

        boolean fits(String word, int limit) { return words.isEmpty() || width + 1 + word.length() <= limit; }

        void add(String word) {
            if (!words.isEmpty()) width++;
            width += word.length();
            words.addElement(word);
        }

        /** With as many blanks more as the line is too short, spread from the left. */
        String spread(int limit) {
            StringBuffer text = new StringBuffer();
            int gaps = words.size() - 1;
            int missing = limit - width;
            for (int i = 0; i <= gaps; i++) {
                text.append((String) words.elementAt(i));
                if (i == gaps) break;
                int blanks = 1 + missing / gaps + (i < missing % gaps ? 1 : 0);
                for (int k = 0; k < blanks; k++) text.append(' ');
            }
            return text.toString();
        }
    }

    abstract static class Style {
        abstract int width();

        abstract void finish(Page page, Line line, boolean last);
    }

    static class Plain extends Style {
        int width() { return 48; }

        void finish(Page page, Line line, boolean last) {
            page.print(line.spread(last ? line.width : width()));
        }
    }

    static class Quote extends Style {
        int width() { return 32; }

        void finish(Page page, Line line, boolean last) {
            page.print("  | ".concat(line.spread(last ? line.width : width())));
        }
    }

    static class Heading extends Style {
        int width() { return 40; }

        void finish(Page page, Line line, boolean last) {
            String text = line.spread(line.width).toUpperCase();
            StringBuffer rule = new StringBuffer();
            while (rule.length() < text.length()) rule.append('=');
            page.print(text);
            page.print(rule.toString());
        }
    }

    static class Page {
        int lines, checksum;

        void print(String line) {
            lines++;
            for (int i = 0; i < line.length(); i++) checksum = 31 * checksum + line.charAt(i);
        }

        void set(String text, Style style) {
            Line line = new Line();
            StringTokenizer words = new StringTokenizer(text);
            while (words.hasMoreTokens()) {
                String word = words.nextToken();
                if (!line.fits(word, style.width())) {
                    style.finish(this, line, false);
                    line = new Line();
                }
                line.add(word);
            }
            style.finish(this, line, true);
        }
    }

    private static final String TEXT =
        "A page is set line by line. Words are added as long as they fit, then the "
        + "blanks between them grow until both edges are straight; only the last line stays as short as it is. "
        + "Whoever reads such a column sees its edges before its words, and rivers of white where the lines are "
        + "narrow and the words are long.";

    int round() {
        Style[] styles = {new Heading(), new Plain(), new Quote(), new Plain()};
        Page page = new Page();
        for (int i = 0; i < 40; i++) {
            Style style = styles[i % styles.length];
            page.set(i % 4 == 0 ? TEXT.substring(i, i + 30) : TEXT.substring(i), style);
        }
        return page.checksum + page.lines;
    }

    public static void main(String[] args) { new Paragraphs().measure(args); }
}
