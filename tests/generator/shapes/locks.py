"""Small synchronized methods in each other, in rows and in loops: no monitor may stay held, or be lost too early."""

RULES = r"""
variables+: $classLock f = new $classLock(1, null) | $classLock g = $classLock.one
code: $statements $statements return $result; | for (int @i = 0; @i < (n & 7); @i++) { $statements } return $result;
    for (int @i = n & 7; @i > 0; @i--) { $statements } $statement return $result;
    for (int @i = 0; @i < 2; @i++) { $row } look(f); return $result; | for (int @i = 0; @i < 3; @i++) { $row } look(f); return $result;
# Entered again and again, with little in between, in rounds that are written out
row: $less $some $less | $less $some $less $some $less | $some $less $some $less $some
less: k += ignore(made($small)) * f.told(k); | k += f.less($value); | k += f.less(j); | k ^= f.less($small);
some: if ($counter == $bit && n > 0) j++; | if ($counter == $bit && n > $small) j++; | if (n > $small) j++; | $less
bit: 0 | 1
lock: f | f | g | g | $classLock.one | f.self() | new $classLock($small, f)
call: $lock.g$digit($value, $lock) | $lock.g$digit($value, $lock) | $lock.g$digit($i, $lock) | $classLock.all($i)
    ($lock.more($i) ? 1 : 0)
digit: 0 | 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9
value: $i | $i | $small | $lock.i | $counter
statement:
 *5 $i = $i * 31 + $call; | $lock.i += $value; | $i += $call;
 *3 if ($value $compares $value) { $body } | if ($call > $value) { $body } else { $body } | look($lock);
    try { $body } catch (RuntimeException @e) { $body } | try { $body } finally { $body } | synchronized ($lock) { $body }
    f = $lock;
    for (int @k = 0; @k < 4; @k++) { $body } | { int @k = 0; while (@k++ < 6 && $lock.more($i)) { $body } } | g = f.other;
members+: static int[] made(int n) { try { return new int[n]; } finally { i0++; } } static int ignore(int[] a) { return 5; }
    static int look(Object o) { return log(held(o) + held($classLock.one) * 2 + held($classLock.class) * 4); }
classes: $locks

# Within the lock's methods, each of which calls those before it
whom: this | o | one
mine: n | i | 1 | $whom.i | (n & 15) | $inner | $inner
within:
 *3 return $mine; | i += $mine; return $mine;
    if (n % 3 == 0) $class.look($whom); return $mine; | if (n == 5) throw new IllegalStateException(); return $mine;
    int s = 1; s += $mine; if (s > $mine) return s; s ^= $mine; return s;
    int s = 0; for (int k = 0; k < (n & 3); k++) s += $mine; return s;
    synchronized ($whom) { i += $mine; } return $mine; | if (i > n) return $mine; $whom.i = 3; return $mine;
    return n / ($mine - 1);
"""


def locks(writer, _):
    name = writer.fixed["class"]
    methods = []
    for k in range(10):
        call = f"g{writer.random.randrange(k)}(n, o)" if k else "i"
        writer.functions["inner"] = lambda writer, _, call=call: f"{writer.text('whom')}.{call}"
        modifiers = writer.random.choice(["synchronized", "synchronized", "final synchronized", "synchronized", "final", ""])
        methods.append(f"{modifiers} int g{k}(int n, {name}Lock o) {{ {writer.text('within')} }}")
    return (
        f"class {name}Lock {{ int i; {name}Lock other; static {name}Lock one = new {name}Lock(3, null);\n"
        f"{name}Lock(int i, {name}Lock other) {{ this.i = i; this.other = other; }}\n"
        f"synchronized {name}Lock self() {{ return this; }} final synchronized int less(int k) {{ return i - k; }}\n"
        f"final synchronized int told(int k) {{ {name}.look(this); return i + k; }}\n"
        f"synchronized boolean more(int k) {{ if (i >= k) return false; i++; return true; }}\n"
        f"static synchronized int all(int k) {{ return k > 2 ? {name}.look(one) : k * 3; }}\n" + "\n".join(methods) + "\n}"
    )


FUNCTIONS = {"locks": locks}
