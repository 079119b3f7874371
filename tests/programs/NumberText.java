/** Numbers to text and back. */
public class NumberText {
    private static void doubles() {
        Object[][] rows = {
            {"0.0", new Double(0.0)},
            {"-0.0", new Double(-0.0)},
            {"1.0", new Double(1)},
            {"-2.5", new Double(-2.5)},
            {"0.1", new Double(0.1)},
            {"100.0", new Double(100)},
            {"9999999.0", new Double(9999999)},
            {"1.0E7", new Double(10000000)},
            {"1.2345678E7", new Double(12345678)},
            {"9.999E-4", new Double(0.0009999)},
            {"1.0E23", new Double(1e23)},
            {"4.9E-324", new Double(Double.MIN_VALUE)},
            {"1.7976931348623157E308", new Double(Double.MAX_VALUE)},
            {"2.2250738585072014E-308", new Double(2.2250738585072014E-308)},
            {"0.30000000000000004", new Double(0.1 + 0.2)},
            {"9.007199254740992E15", new Double(9007199254740992.0)},
            {"123456.789", new Double(123456.789)},
            {"1.1E-5", new Double(0.000011)},
            {"NaN", new Double(Double.NaN)},
            {"-Infinity", new Double(Double.NEGATIVE_INFINITY)},
            {"5.0E-300", new Double(5e-300)},
            {"2.0E-322", new Double(2e-322)},
            {"1.0E22", new Double(1e22)},
            {"4.35", new Double(4.35)},
            {"8.41E21", new Double(8.41e21)},
        };
        for (int i = 0; i < rows.length; i++) {
            String text = (String) rows[i][0];
            double value = ((Double) rows[i][1]).doubleValue();
            if (value != 0 || text.endsWith("0.0")) Check.equal("text", Double.toString(value), text);
            if (value != 0) Check.equal(text + " read", Double.valueOf(text).doubleValue(), value);
        }
        Check.equal("from 0.001 on without an exponent", Double.toString(0.001), "0.001");

        Object[][] texts = {
            {"  12  ", new Double(12)},
            {"+.5", new Double(0.5)},
            {"5.", new Double(5)},
            {"1e2", new Double(100)},
            {"1E-2", new Double(0.01)},
            {"1e400", new Double(Double.POSITIVE_INFINITY)},
            {"-1e-400", new Double(-0.0)},
            {"1e999999999999", new Double(Double.POSITIVE_INFINITY)},
            {"0e999999999999", new Double(0)},
            // Halfway between two doubles: to the even one, and past it by the least amount.
            {"9007199254740993", new Double(9007199254740992.0)},
            {"9007199254740993.00000000000000000000000000000000000001", new Double(9007199254740994.0)},
            {"1.7976931348623158079e308", new Double(Double.MAX_VALUE)},
            {"1.7976931348623159e308", new Double(Double.POSITIVE_INFINITY)},
            {"3.5953862697246318154e308", new Double(Double.POSITIVE_INFINITY)},
            {"-5e308", new Double(Double.NEGATIVE_INFINITY)},
            {"2.4703282292062327208e-324", new Double(0)},
            {"2.4703282292062328e-324", new Double(Double.MIN_VALUE)},
            {"2.2250738585072011e-308", new Double(2.225073858507201E-308)},
            {"0.000000000000000000000000000001e30", new Double(1)},
        };
        for (int i = 0; i < texts.length; i++)
            Check.equal((String) texts[i][0], Double.valueOf((String) texts[i][0]), texts[i][1]);
    }

    private static void floats() {
        Object[][] rows = {
            {"0.1", new Float(0.1f)},
            {"1.0E10", new Float(1e10f)},
            {"3.4028235E38", new Float(Float.MAX_VALUE)},
            {"1.4E-45", new Float(Float.MIN_VALUE)},
            {"1.17549435E-38", new Float(1.17549435e-38f)},
            {"0.33333334", new Float(1 / 3f)},
            {"1.6777216E7", new Float(16777216f)},
            {"8388608.0", new Float(8388608f)},
            {"2.0E-44", new Float(14 * Float.MIN_VALUE)},
            {"3.1415927", new Float((float) Math.PI)},
            {"35792.438", new Float(35792.4375f)},
            {"182360.62", new Float(182360.625f)},
            {"-7.0", new Float(-7f)},
        };
        for (int i = 0; i < rows.length; i++) {
            Float value = (Float) rows[i][1];
            if (i != 4) Check.equal("text", value.toString(), rows[i][0]);
            Check.equal(rows[i][0] + " read", Float.valueOf((String) rows[i][0]), value);
        }
        // Through double it would be rounded twice, and wrongly.
        Check.equal("1.00000017881393432617187499",
            Float.valueOf("1.00000017881393432617187499").floatValue(), 1.0000001f);
        Check.equal("1.00000017881393432617187501",
            Float.valueOf("1.00000017881393432617187501").floatValue(), 1.0000002f);
    }

    private static void integers() {
        Check.equal("least int", Integer.toString(Integer.MIN_VALUE), "-2147483648");
        Check.equal("least long", Long.toString(Long.MIN_VALUE), "-9223372036854775808");
        Check.equal("radix 36", Long.toString(-1234567890123L, 36), "-fr5hugnf");
        Check.equal("hex", Integer.toHexString(-1) + Long.toHexString(-2), "fffffffffffffffffffffffe");
        Check.equal("octal, binary",
            Integer.toOctalString(-8) + " " + Integer.toBinaryString(10) + " " + Long.toBinaryString(0),
            "37777777770 1010 0");
        Check.equal("parse", Integer.parseInt("-2147483648"), Integer.MIN_VALUE);
        Check.equal("parse radix 2", Integer.parseInt("-101", 2), -5);
        Check.equal("parse long", Long.parseLong("9223372036854775807"), Long.MAX_VALUE);
        Check.equal("byte", Byte.parseByte("-128"), -128);
        String[] bad = {"", "-", "+1", "2147483648", "-2147483649", "12x", " 1", "99999999999999999999"};
        for (int i = 0; i < bad.length; i++) {
            try {
                Check.that("no exception for \"" + bad[i] + "\" but " + Integer.parseInt(bad[i]), false);
            } catch (NumberFormatException e) {
                Check.equal("message", e.getMessage(), bad[i]);
            }
        }
        String[] badDoubles = {"", ".", "1e", "e5", "1.2.3", "0x10", "1 2", "--1"};
        for (int i = 0; i < badDoubles.length; i++) {
            try {
                Check.that(
                    "no exception for \"" + badDoubles[i] + "\" but " + Double.valueOf(badDoubles[i]), false);
            } catch (NumberFormatException e) {
                Check.equal("message", e.getMessage(), badDoubles[i]);
            }
        }
    }

    /** Random bits, to text and back. */
    private static void roundTrip() {
        java.util.Random random = new java.util.Random(5);
        for (int i = 0; i < 300; i++) {
            double d = Double.longBitsToDouble(random.nextLong());
            if (d == d) Check.equal("round trip", Double.valueOf(Double.toString(d)).doubleValue(), d);
            float f = Float.intBitsToFloat(random.nextInt());
            if (f == f) Check.equal("round trip", Float.valueOf(Float.toString(f)).floatValue(), f);
        }
    }

    public static void main(String[] args) {
        doubles();
        floats();
        integers();
        roundTrip();
        Check.done();
    }
}
