import java.util.Hashtable;

/** Cells by name hold numbers and formulas of other cells; a change computes anew what depends on it. */
public class Spreadsheet extends Kernel {
    abstract static class Formula { abstract double value(); }

    static class Constant extends Formula {
        double number;

        Constant(double number) { this.number = number; }

        double value() { return number; }
    }

    static class Cell extends Formula {
        Formula formula;
        private double result;
        private boolean known;
        private final Cell[] readers = new Cell[8];
        private int count;

        double value() {
            if (!known) {
                result = formula.value();
                known = true;
            }
            return result;
        }

        void addReader(Cell cell) { readers[count++] = cell; }

        void forget() {
            if (!known) return;
            known = false;
            for (int i = 0; i < count; i++) readers[i].forget();
        }
    }

    static class Sum extends Formula {
        private final Formula a, b;

        Sum(Formula a, Formula b) {
            this.a = a;
            this.b = b;
        }

        double value() { return a.value() + b.value(); }
    }

    static class Share extends Formula {
        private final Formula part;
        private final double percent;

        Share(Formula part, double percent) {
            this.part = part;
            this.percent = percent;
        }

        double value() { return part.value() * percent / 100; }
    }

    static class Larger extends Formula {
        private final Formula a, b;

        Larger(Formula a, Formula b) {
            this.a = a;
            this.b = b;
        }

        double value() {
            double x = a.value();
            double y = b.value();
            return x > y ? x : y;
        }
    }

    static class Sheet {
        private final Hashtable cells = new Hashtable();

        Cell cell(String name) {
            Cell cell = (Cell) cells.get(name);
            if (cell == null) {
                cell = new Cell();
                cell.formula = new Constant(0);
                cells.put(name, cell);
            }
            return cell;
        }

        /** "A1+B2", "A1>B2" or "A1%19". */
        void define(String name, String text) {
            Cell cell = cell(name);
            Cell first = cell(text.substring(0, 2));
            first.addReader(cell);
            String rest = text.substring(3);
            if (text.charAt(2) == '%') {
                cell.formula = new Share(first, Integer.parseInt(rest));
                return;
            }
            Cell second = cell(rest);
            second.addReader(cell);
            cell.formula =
                text.charAt(2) == '+' ? (Formula) new Sum(first, second) : new Larger(first, second);
        }

        void set(String name, double number) {
            Cell cell = cell(name);
            cell.forget();
            ((Constant) cell.formula).number = number;
        }
    }

    private static String name(int column, int row) {
        return new String(new char[] {(char) ('A' + column), (char) ('0' + row)});
    }

    int round() {
        Sheet sheet = new Sheet();
        for (int row = 1; row < 10; row++) {
            sheet.set(name(0, row), 10 * row);
            sheet.define(name(1, row), name(0, row) + "%" + (5 + row));
            sheet.define(name(2, row), name(0, row) + "+" + name(1, row));
            sheet.define(name(3, row), name(2, row) + ">" + name(3, row - 1));
            sheet.define(name(4, row), name(4, row - 1) + "+" + name(2, row));
        }
        int checksum = 0;
        for (int i = 0; i < 300; i++) {
            sheet.set(name(0, 1 + i % 9), i * 37 % 101);
            checksum = 31 * checksum + (int) (100 * sheet.cell("E9").value() + sheet.cell("D9").value());
        }
        return checksum;
    }

    public static void main(String[] args) { new Spreadsheet().measure(args); }
}
