"""Long loops of static initialisers: they go on in compiled code, with what their locals held before."""

RULES = r"""
type: int
code: return $group.answer;
classes: $initialisers
variables+:
    boolean z = true | int[] a = new int[9] | int[] b = new int[3]
    int[][] m = new int[4][6] | Thing o = new Thing(3) | Thing p = new Special(4) | Object q = $any | Object r = $any
any: new int[9] | new int[9] | new int[4][2] | new long[] {1, 2, 3, 4, 5} | new byte[40] | new String[8]
    new Object[] {"a", null, new Integer(3), "b"} | "text" | null | o
work:
 *4 $steps $longest $steps
    $longest $steps $longest
 *2 $scoped $scoped $scoped

# All use the same slots
scoped:
    { double @x = $i; for (int @k = 0; @k < $rounds; @k++) { @x = @x * 0.5 + @k; $seldom $step } $d = cut(@x); }
    { float @x = $i; for (int @k = 0; @k < $rounds; @k++) { @x = @x * 0.5f + @k; $seldom $step } $d = cut(@x); }
    { long @x = $i; for (int @k = 0; @k < $rounds; @k++) { @x = @x * 31 + @k; $seldom $step } $l += @x; }
    for (int @k = 0; @k < $rounds; @k++) { int @x = $int2; $seldom $step $i += @x; }
    { Object @x = $any; for (int @k = 0; @k < $rounds; @k++) { if (@k > 4030) @x = q; $seldom $step } r = @x; }
rounds: 9 | $often
longest:
 *3 for (int @k = 0; @k < $often; @k++) { $seldom try { $steps } catch (RuntimeException @e) { i2 += @k; } $seldom }
    for (int @k = 0; @k < $often; @k++) { try { $seldom $steps $seldom } catch (RuntimeException @e) { i2 += @k; } }
 *3 for (int @k = 0; @k < $often; @k++) { $seldom $steps $seldom }
    for (int @k = $often; --@k >= 0;) { $steps $seldom }
    { int @k = 0; do { $seldom $steps } while (++@k < $often); }
    for (int @k = 0; @k < $often; @k++) { for (int @j = 0; @j < $small; @j++) { $steps } $seldom }
often: 4100 | 4500 | 5000

# Long after the interpreter has left the loop
seldom:
    ; | if ($counter > 4030 && $counter < 4040) { $copy } | if ($counter == 4050) { $steps } | if ($counter > 4060) { $steps }
    if ($counter == 4049) { $turn } | if ($counter > 4030) { $turn }
turn:
 *4 q = new int[9]; | r = new int[9];
    q = $any; | r = $any; | q = r; | r = q; | $i = $small; | $l = $wide; | $l = $i; | $d = $i; | $z = !$z; | $turn $turn
    a = b; | b = new int[$small]; | $a = null; | m = null; | $o = null; | s = null;

steps: $step | $step $step | $step $step $step
step:
 *8 $i = $int3;
 *3 $i $op= $int3;
 *3 $a[$index] = $int2;
 *2 $l = $long3;
    $l $op= $long2; | $d = cut($double3); | $z = $test2; | $a[$index] $op= $int2; | $o.i = $int3; | $o.l = $long2;
    $o.d = cut($double2); | $o = $thing; | $i++; | i0 = $int2; | l0 = $long2; | $o.b = (byte) $int2;
 *5 if ($test2) { $steps }
 *2 if ($test2) { $steps } else { $steps }
 *2 for (int @k = 0; @k < $small; @k++) { $steps }
    switch ($int1 & 3) { case 0: $steps break; case 1: $steps default: $steps } | synchronized ($o) { $steps }
    try { $steps } catch ($exception @e) { $steps } | try { $steps } finally { $steps }
 *2 $copy
    i1 += $object instanceof $tested ? 1 : 2; | if ($array == $array) i1 ^= 5; | if ($array == null) i1 += 3;
copy: System.arraycopy($array, 0, $array, 0, $small);
    try { System.arraycopy($array, 0, $array, 0, $small); } catch (RuntimeException @e) { i1 += @e.getClass().getName().length(); }
object: q | r
array: q | r | q | r | a | b
tested: int[] | String | Object[] | long[] | Thing
"""


def initialisers(writer, _):
    """A class for each method."""
    own, texts = writer.fixed["class"], []
    for number in range(len(writer.methods)):
        work = writer.text("work")
        variables = list(writer.variables(work + " o").items())  # others may hold it
        writer.random.shuffle(variables)
        variables.sort(key=lambda variable: variable[0].startswith("Object"))
        declared = "".join(f"{name} = {value}; " for name, value in variables)
        work = f"{declared} {work} answer = {writer.everything(dict(variables), {})};"
        texts.append(
            f"class {own}I{number} extends {own} {{ static int answer = 1; void test(int method) {{}}\n"
            f"static {{ fuel = 100000; {work} }} }}"
        )
    return "\n".join(texts)


FUNCTIONS = {"initialisers": initialisers, "group": lambda writer, _: f"{writer.fixed['class']}I{len(writer.methods)}"}
