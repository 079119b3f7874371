"""Synchronized methods of all sizes that throw, wait, and enter each other, alone and while another thread wants the monitor, too."""

RULES = r"""
code:
 *4 $declare for (int @k = 0; @k < 12; @k++) { $calls } $tell
 *3 $declare for (int @k = 0; @k < 12; @k++) try { $calls } catch (RuntimeException @e) { log(@k); } $tell
    $declare $calls $calls $tell
    $declare log($classBox.together(f, g, $rounds)); for (int @k = 0; @k < 5; @k++) { $calls } $tell
declare: $classBox f = new $classBox(), g = $small == 0 ? f : new $classBox(), h = new $classBox();
tell: log(held(f) + held(g) * 2 + held(h) * 4 + held($classBox.common) * 8); log(f.n + g.n * 3 + h.n * 5); return $result;
box: f | f | f | g | h
calls: $call | $call | $call $call | $call $call $call
call:
 *8 n = n * 31 + $answer;
 *2 { $answer; } | if ($test1) { $call } | synchronized ($box) { $call } | g = $box; | log(held($box));
    if ($test1) { $call } else { $call } | try { $call } catch (RuntimeException @e) { n += held($box); }
    try { $call } finally { n += held($box); } | if ($test1) return held(f) + held(g) * 2 + held(h) * 4;
answer:
    $box.small($int1) | $box.step() | $box.step() | $box.other($box, $int1) | $box.other($box, $int1) | $classBox.all($int1)
    $box.deep($box, $small) | $box.pause() | $box.real($double1) | $box.total(few, $long1)
variables+: int few = 3

grow: if (n == s) n = n * 7 + s; | $elsewhere | a[s & 7] += n; | if (s < 0) s += 0x7FFFFFFF; | if (i == 0) i = 7; else i--; | s ^= a[i]; | $grow $grow
elsewhere: if (s > 100) n += s & 3; else s++;
throws: | | | if ((s & 15) == $small) throw new IllegalStateException(); | if (s == $number) throw new ArithmeticException();
bsmall: synchronized int small(int x) { n += x; return n; }
bstep: synchronized int step() { int s = a[i]; $grow $grow $throws $grow return s; }
bother: synchronized int other($classBox o, int x) { int s = x; $grow $throws s += o.small(s); $grow return s + o.step(); }
bdeep: synchronized int deep($classBox o, int d) { int s = d; $grow $throws return d <= 0 ? s : o.deep(this, d - 1) + s; }
ball: static synchronized int all(int x) { int s = x; if (x > 0) common.small(x); $classBox o = common; s += o.n; $throws return s; }
bpause: synchronized int pause() { int s = n; try { if ((s & 7) == 0) wait(1); } catch (InterruptedException e) { s = 1; } notify(); return s; }
breal: synchronized double real0(double d) { int s = n; $throws return d + s; } int real(double d) { return (int) real0(d); }
btotal: synchronized long total0(int x, long l) { int s = x; $grow $throws return l * 3 + s; } int total(int x, long l) { return (int) total0(x, l); }
badd: synchronized void add(int x) { $sums $sums }
sums: sum += x; | count++; | if ((x & 1) == 0) sum += x * 3; | table[x & 7] += x; | $sums $sums
classes:
    $final class $classBox implements Runnable { int n = 3, i, sum, count; int[] a = new int[8], table = new int[8]; \
    static $classBox common = new $classBox(); $classBox first, second; \
    $bsmall $bstep $bother $bdeep $ball $bpause $breal $btotal $badd \
    void both() { for (int i = 0; i < 90; i++) { first.add(i); second.add(i * 7); if (i % 30 == 0) Thread.yield(); } } \
    public void run() { both(); } \
    static int together($classBox f, $classBox g, int rounds) { $classBox b = new $classBox(); b.first = f; b.second = g; int s = 0; \
      for (int i = 0; i < rounds; i++) { Thread t = new Thread(b); t.start(); b.both(); \
        try { t.join(); } catch (InterruptedException e) { return 0; } s = s * 31 + f.sum + f.count * 3 + g.sum * 5 + g.table[3]; } return s; } }
final: final |
"""
