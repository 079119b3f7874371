"""Nests of try, catch and finally with every way out of them."""

RULES = r"""
variables+: int s = 1
modifiers: static | static | static | static | static | static synchronized
code: $some return s; | $some $some return s;
some: $one | $one $one | $one $one $one
one:
 *4 $try
    for (int @q = 0; @q < 2; @q++) { $within } | for (int @q = 0; @q < 3; @q++) { $within }
    s = s * 3 + $small; | s = s * 3 + $small; | if ($when) $out;
within: $some | $some | $some if ($when) break; $some | if ($when) continue; $some | $some if ($when) $out;
when: (i & 1) != 0 | (i & 2) != 0 | (i & 4) != 0 | (i & 8) != 0 | s % 3 == 0 | s > 100 | i == $small | s < 0
out: throw new IllegalStateException() | throw new ArithmeticException() | return s | return -s | s /= i & 1 | a[i & 7]++
    s += a[i & 3] | log(s)
throw: | | | | throw new IllegalStateException(); | throw new ArithmeticException();
kind: IllegalStateException | ArithmeticException | RuntimeException
try:
    try { $some $throw } catch ($kind @e) { $some }
    try { $some $throw } catch ($kind @e) { $some } finally { $some }
    try { $some } finally { $some }
    try { $some } catch (ArithmeticException @e) { $some } catch (RuntimeException @f) { $some throw @f; }
    try { try { $some } finally { $some throw new ArithmeticException(); } } catch (RuntimeException @e) { $some }
    synchronized (o) { $some }
"""
