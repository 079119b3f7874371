"""Methods of any size and arity that classes override which are loaded in the middle of their calls, or of a loop around them."""

RULES = r"""
code:
    $declare for (int @k = 0; @k < 12; @k++) { $calls } return $result;
 *2 $declare for (int @k = 0; @k < 12; @k++) try { $calls } catch (RuntimeException @e) { log(@k); } return $result;
    $declare $calls $calls return $result;
declare: $classBase f = $classBase.all[$small & 3], g = $classBase.all[$small & 3];
target: f | f | f | g | g | $classBase.all[$counter & 3] | $classBase.all[i & 3] | f.peer | f.peer | f.peer.peer
calls: $call | $call | $call $call | $call $call $call
call:
 *8 i = i * 31 + $answer;
 *3 f = $classBase.all[$counter & 3]; | if ($test1) { $call } | if ($test1) $classBase.load(); | l += $target.wide($long1, $int1);
    if ($test1) { $call } else { $call } | g = f; | f = null;
    $target.peer = $target;
answer:
    $target.none() | $target.one($int1) | $target.two($int1, $int1) | $target.three($int1, $target, $int1) | $target.real($double1, $int1)
    $target.small($int1) | $target.locked($int1) | $target.locked($int1) | $target.deep($classBase.few(), $int1) | $target.many($int1, $long1, $double1, $int1, $target)
# Some are taken in, some are too large, or catch exceptions.
size: | try { s += 3; } catch (RuntimeException e) { s = 1; } | try { if (fuel == 3) s = f; } finally { s ^= 1; } | $grow | $grow $grow $grow $grow
grow: if (s == f) s = s * 7 + f; else if (s > 100) f += s & 3; s ^= f << 2; if ((s & 8) == 0) s += 5; f = f * 3 + s;
load: | | | if (--$class.fuel % 5 == 0) $classBase.load();
inner: | s += peer.one(s); | s += peer.two(s, f) - f; | s ^= peer.peer.two(f, s); | s += none(); | s += one(s & 3); | s ^= two(s, 3); | s += small(s); for (int i = 0; i < 3; i++) s += one(i);
vnone: int none() { int s = $number; $load $size return s + f; }
vone: int one(int x) { int s = x; $load $size return s - f; }
vtwo: int two(int x, int y) { int s = x * 3 + y; $load $size s += one(y); return s; }
vthree: int three(int x, $classBase o, int y) { int s = x * 3 + y; $load s += o.f; $size $inner return s; }
vreal: int real(double d, int x) { int s = (int) d + x; $load $size $inner return s; }
vsmall: int small(int x) { $load return x * $number; }
vlocked: synchronized int locked(int x) { int s = x; $load if (x == 5) throw new IllegalStateException(); $size s += small(s); return s; }
vdeep: int deep(int n, int x) { int s = n; $load $size if (n > 0) s += deep(n - 1, x + s); return s; }
vmany: int many(int x, long l, double d, int y, $classBase o) { int s = x + (int) l * 3 + (int) d * 5 + y * 7; $load $size $inner if (o != this) s += o.one(y); return s; }
vwide: long wide(long l, int x) { int s = x; $load $size $inner return l * 3 + s; }
method: $vnone | $vone | $vtwo | $vthree | $vreal | $vsmall | $vlocked | $vdeep | $vmany | $vwide
classes:
    class $classBase { int f = 3, fuel = 9; $classBase peer = this; \
    static $classBase[] all = {new $classBase(), new $classBase(), new $classBase(), new $classBase()}; static int loaded; \
    static int few() { return Generated.i0 & 7; } \
    static void load() { if (loaded < 9) try { all[loaded & 3] = ($classBase) Class.forName("$classLate" + loaded++).newInstance(); } \
      catch (Exception e) { throw new Error(e.toString()); } } \
      $vnone $vone $vtwo $vthree $vreal $vsmall $vlocked $vdeep $vmany $vwide } \
    class $classLate0 extends $classBase { public $classLate0() { f = 7; } $method } \
    class $classLate1 extends $classBase { public $classLate1() { f = 8; } $vnone $vdeep } \
    class $classLate2 extends $classLate0 { public $classLate2() { f = 9; } $method } \
    class $classLate3 extends $classBase { public $classLate3() { f = 2; } $vtwo $vmany } \
    class $classLate4 extends $classLate2 { public $classLate4() { f = 1; } $vlocked } \
    class $classLate5 extends $classLate1 { public $classLate5() { f = 4; } $method } \
    class $classLate6 extends $classBase { public $classLate6() { f = 5; } $vone $vthree } \
    class $classLate7 extends $classLate3 { public $classLate7() { f = 6; } $vwide $vreal } \
    class $classLate8 extends $classLate6 { public $classLate8() { f = 0; } $method }
"""
