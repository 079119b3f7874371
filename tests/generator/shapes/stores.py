"""References stored into arrays that are declared as one class and made as another, some of them loaded meanwhile."""

RULES = r"""
code:
 *3 $declare for (int @k = 0; @k < 9; @k++) try { $stores } catch (ArrayStoreException @e) { log(@k); } $tell
    $declare for (int @k = 0; @k < 5; @k++) { $stores } $tell
    $declare $stores $stores $tell
declare: Object[] all = new Object[4]; $classBase[] bases = $classBase.someBases($small), others = new $classBase[4]; \
    $classMark[] marks = $markarray; $classLow[] lows = $classBase.someLows($small); $classLast[] lasts = new $classLast[4]; \
    String[] texts = new String[4]; Object any = $start; $classMark mark = $start; $classBase base = $start; $classLow low = $startlow; \
    $classLast last = new $classLast(3); String text = s; $classBase[][] rows = { bases, lows, others, lasts };
start: null | $startlow | new $classBase(3) | new $classLast(5)
startlow: null | new $classLow(3)
markarray: new $classMark[4] | new $classBase[4] | new $classLow[4] | others
tell: log($classBase.seen(all) + $classBase.seen(marks) * 3 + $classBase.seen(bases) * 5 + $classBase.seen(lows) * 7 + $classBase.seen(lasts) * 11 + $classBase.seen(rows[2]) * 13 + $classBase.seen(texts)); \
    log($classBase.seen(any) + $classBase.seen(base) * 3 + $classBase.seen(low) * 7); return $result;

# What is assigned to a name may be of any class below its own.
all: all | all | all | $marks | $bases | texts | (new Object[4]) | rows
marks: marks | marks | $bases | (new $classMark[4])
bases: $intobases | $intobases | $intobases | $lows | $lasts | (new $classBase[4]) | $classBase.someBases($int1)
lows: lows | lows | (new $classLow[4]) | $classBase.someLows($int1) | (($classLow[]) rows[1])
lasts: lasts | lasts | (new $classLast[4])
intobases: bases | bases | others | $classBase.statics | rows[$at]
any: any | any | $mark | text | null | $all | all[$at] | new Object()
mark: mark | mark | $base | marks[$at]
base: base | base | $low | $last | $intobases[$at] | new $classBase(2) | $classBase.someBase($int1) | ($classBase) any | (bases.length == 4 ? base : low)
low: low | low | lows[$at] | new $classLow(3) | ($classLow) base | null
last: last | last | new $classLast(4) | lasts[$at]
at: $counter & 3 | $counter & 3 | $small & 3 | 0 | 3 | $counter

stores: $store | $store $store | $store $store $store
store:
 *5 $intobases[$at] = $base;
 *3 $intobases[$at] = $intobases[$at]; | { $classBase @m = bases[$at]; $store bases[$at] = @m; } | { Object[] @x = $all; Object @m = @x[$at]; @x[$at] = @m; }
    { Object @m = all[$at]; if ($test1) all = $all; all[$at] = @m; } | all = all[$at] instanceof Object[] ? (Object[]) all[$at] : all; all[$at] = all;
 *3 { Object[] @x = $all; @x[$at] = $any; }
 *2 lows[$at] = $low; | all[$at] = $any; | marks[$at] = $mark; | $classBase.put($bases, $at, $base);
    lasts[$at] = $last; | $intobases[$at] = low = $low; | rows[$at] = $bases; | rows[$at] = $lows; | texts[$at] = text; | all[$at] = null;
    all = $all; | bases = $bases; | lows = $lows; | marks = $marks; | any = $any; | base = $base; | low = $low; | mark = $mark;
    if ($test1) { $store } | if ($test1) { $store } else { $store } | if ($test1) $classBase.load();
    try { $store } catch (ArrayStoreException @e) { log(3); } | { $classBase @x = $base; $intobases[$at] = @x; }
classes:
    interface $classMark {} \
    class $classBase implements $classMark { int f; \
    static $classBase[] statics = new $classLow[4]; static int loaded; static $classBase latest = new $classBase(1); \
    static void put($classBase[] a, int i, $classBase o) { a[i] = o; } \
    static void load() { if (loaded < 6) try { latest = ($classBase) Class.forName("$classLate" + loaded++).newInstance(); } \
      catch (Exception e) { throw new Error(e.toString()); } } \
    static $classBase someBase(int k) { return (k & 1) == 0 ? latest : new $classLow(k); } \
    static $classBase[] someBases(int k) { return (k & 3) == 0 ? latest.some() : (k & 3) == 1 ? new $classLow[4] : new $classBase[4]; } \
    static $classLow[] someLows(int k) { return (k & 1) == 0 && latest.some() instanceof $classLow[] ? ($classLow[]) latest.some() : new $classLow[4]; } \
    static int seen(Object o) { if (o instanceof $classBase) return (($classBase) o).f; if (!(o instanceof Object[])) return o == null ? 1 : 2; \
      Object[] a = (Object[]) o; int s = a.length; for (int i = 0; i < a.length; i++) s = s * 31 + (a[i] instanceof Object[] ? 9 : seen(a[i])); return s; } \
    $classBase(int n) { f = n + 10; } $classBase[] some() { return new $classBase[4]; } } \
    class $classLow extends $classBase { $classLow(int n) { super(n + 10); } } \
    final class $classLast extends $classBase { $classLast(int n) { super(n + 20); } } \
    class $classLate0 extends $classBase { public $classLate0() { super(31); } $classBase[] some() { return new $classLate0[4]; } } \
    class $classLate1 extends $classLow { public $classLate1() { super(32); } $classBase[] some() { return new $classLate1[4]; } } \
    class $classLate2 extends $classLow { public $classLate2() { super(33); } $classBase[] some() { return new $classLow[4]; } } \
    class $classLate3 extends $classLate1 { public $classLate3() { f = 5; } $classBase[] some() { return new $classLate1[] {this, this, null, this}; } } \
    class $classLate4 extends $classLate0 { public $classLate4() { f = 6; } $classBase[] some() { return new $classLate0[4]; } } \
    class $classLate5 extends $classLate3 { public $classLate5() { f = 7; } $classBase[] some() { return new $classLate5[4]; } }
"""
