"""Classes that their first use initialises, in the right order: some in a circle, some in vain, some with loops that run long."""

RULES = r"""
variables+: int t = 0
code: $uses return $result; | $uses $uses return $result; | for (int @i = 0; @i < 3; @i++) { $uses } return $result;
    if ((n & 1) == 0) { $uses } $uses return $result;
uses: $use | $use $use | $use $use $use
use:
 *2 t = t * 31 + $value; | t += $value; | try { t += $value; } catch (Throwable @e) { add(@e); }
    $late.v = $value; | if (t > $value) { $use } | i0 = $value; | log($value);
late: $group$letter
letter: X | X | Y | Y | Z
value: $late.v | $late.get() | $late.plus($simple) | $late.one($value, $simple) | $late.K | $late.next($simple) | $simple
    new $late().own | ($value + $value)
value+: $late.all[$counter & 3] | $late.get() | $late.v
simple: n | k | i0 | $small | $counter
classes: $groups

# What the initialisers do
begin:
 *3 v = $first; | v = $first; all[1] = v; | v = $other.v; | v = $other.get() + 1;
    for (int j = 0; j < 300; j++) { v = v * 3 + j; all[j & 3] += v; if ((v & 1023) == 77) Generated.i1++; }
    v += $other.plus(2);
    for (int j = 0; j < 2000; j++) { all[j & 3] ^= j * v; v += all[1]; }
    for (int j = 0; j < 700; j++) { try { all[j & 7]++; } catch (RuntimeException e) { v++; } }
    if (Generated.i0 != 12345) throw new IllegalStateException(); | int[] a = null; v = a.length;
    for (int j = 0; j < 900; j++) { v += $other.v + j; }
first: 3 | Generated.i0 | 7
other: $same$letter
mine: a | a - b | b | 1
gives: v | n | 7 | K | $other.v
"""


def groups(writer, _):
    texts = []
    for number in range(len(writer.methods)):
        writer.fixed["same"] = group = f"{writer.fixed['class']}G{number}"
        for letter in "XYZ":
            constant = writer.random.choice(["5", 'Integer.parseInt("6")'])
            texts.append(
                f"class {group}{letter} {{ static int v = 1; static final int K = {constant}; static int[] all = new int[4]; int own = v;\n"
                f"static int get() {{ return v; }} static int plus(int n) {{ v += n; return {writer.text('gives')}; }}\n"
                f"static int one(int a, int b) {{ return {writer.text('mine')}; }}\n"
                f"static int next(int n) {{ return {writer.text('gives')} + n; }}\n"
                f"static {{ Generated.log({ord(letter)}); {writer.text('begin')} Generated.i0 += 3; }} }}"
            )
    return "\n".join(texts)


FUNCTIONS = {"groups": groups, "group": lambda writer, _: f"{writer.fixed['class']}G{len(writer.methods)}"}
