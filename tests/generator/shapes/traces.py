"""Exceptions of every origin whose traces are looked at where they are caught, in loops and calls."""

import shapes.calls

RULES = r"""
throwable: t | new Throwable()
type: int | int | int | long
modifiers: static | static | static final | static synchronized
variables+: int few = 3 | Throwable t = new Throwable()
code: $fuel $seen return $result; | $fuel $seen $seen return $result; | $fuel $fail $seen return $result; | return $fails;
fuel: if ((fuel -= 9) < 0) return $result;
again: $once
once: AGAIN | AGAIN + $fails
seen:
 *3 try { $fail } catch (Throwable caught) { $look }
 *3 for (int @k = 0; @k < 3; @k++) try { $fail $fail } catch (RuntimeException caught) { $look }
    try { $fail $seen } finally { $seen } | try { $fail } finally { $i++; }
    try { $seen } catch (RuntimeException caught) { if (i > 3) throw caught; }
    for (int @k = 0; @k < 3; @k++) { $fail }
    if ($test1) { $seen } | synchronized ($o) { $fail $seen }
    for (int @k = 0; @k < 4; @k++) try { if ((@k & 1) == 0) $fail else $fail } catch (RuntimeException caught) { $look }
look:
 *5 add(caught);
    add(caught); add(caught.fillInStackTrace()); | add(caught); t = caught; | add(t); | add(new Throwable());
    if ($test1) throw new $exception();
    add(new $classFailure(2)); | add($classFailure.made(2));
fail:
 *5 $i = $fails; | i0 = $fails; | $i += $fails + $fails; | $o.i = $fails; | $a[$fails] = $fails;
    if ($test1) throw new $classFailure($small); | if ($test1) throw $classFailure.made($small);
    if ($test1) throw new $exception(); | new $classFailure($small);
    if ($test1) { $fail } else { $fail } | $o = $o.next; | $o.next = null; | $a = null; | $a = new int[$i & 7];
fails:
 *4 $callint | $callint
    $a[$index] | $a[$small] | ($i / $i) | ($i % $small) | $o.i | $o.next.i | $o.next.next.i | at($a, $index) | put($a, $index, $i)
    $o.checked($i) | $o.divided($i) | $o.next.checked(7) | $o.last().own | ((Special) $o).own | ((Special) $o.next).own
    new int[-1 - ($i & 7)].length | $s.charAt($i) | $s.substring($i).length() | Integer.parseInt($s) | $a.length | m[$index][$index]
    ((int) ($l / $i)) | ((int) ($l % $small)) | $o.virtual($i) | $o.locked($i) | $o.viaInterface($fails) | down($i & 3, $o)
    copied($a, $i) | $classFailure.early($i) | named($s) | ($o == null ? 1 : $fails)
members+:
    static int down(int n, Thing o) { return n == 0 ? o.next.i : down(n - 1, o) + 1; }
    static int copied(int[] a, int n) { System.arraycopy(a, 0, ia, n, 3); return 1; }
    static int named(Object o) { return o.toString().charAt(30); }
classes:
    class $classFailure extends RuntimeException { \
        int n; $classFailure(int n) { super("f" + n); this.n = n; \
        if (n == 3) Generated.add(new $classFailure(1)); if (n == 5) n /= n - 5; } \
        static $classFailure made(int n) { return new $classFailure(n); } \
        static int early(int n) { if (n > 2) return n; throw made(n); } }
"""

FUNCTIONS = shapes.calls.FUNCTIONS
