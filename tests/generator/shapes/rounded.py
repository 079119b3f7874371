"""Floats and doubles with all the bits that they have room for: each result is rounded to its type, and only once."""

RULES = r"""
type: float | float | double
variables+:
    float f = 0.1f | float g = 0.3f | float h = 3.3f | float r = 0.7f | double d = 0.1 | double e = 3.3 | double u = 0.7
    float[] fa = floats() | double[] da = doubles()
members+:
    static float sf = 0.9f; static volatile float vf = 0.6f; static double sd = 0.9;
    static float third(float x) { return x / 3; }
    static float mixed(float x, int i, double y) { return (float) (x * y) + i; }
    static double wide(double x, float y) { return x / 3 - y; }
    /* What grows from one statement to the next would leave the range. */
    static float near(float x) { return x > 0.01f && x < 100 || x < -0.01f && x > -100 ? x : 0.7f; }
    static double near(double x) { return x > 0.01 && x < 100 || x < -0.01 && x > -100 ? x : 0.7; }
i: i | j
f: f | g | h | r
d: d | e | u
at: $i & 7 | $counter & 7 | $small
floats: $o.f | sf | vf | f0 | Generated.fa[$at] | Generated.fa[$at] | fa[$i]
doubles: $o.d | sd | d0 | Generated.da[$at] | da[$i]
op: + | - | * | / | + | - | *
float:
 *5 $f
 *6 ($float $op $float) | ($float $op 0.3f) | ($i * 0.1f) | (float) ($f * $d) | (float) $double
    near($floats) | third($float) | mixed($float, $i, $d) | (- $float) | ($f * -1f) | ($floats = $float) | ($f % 0.3f) | Math.abs($float) | ($test ? $float : $f)
    (float) Math.sqrt(Math.abs($d)) | (float) l | Math.max($f, $float)
double:
 *5 $d
 *6 ($double $op $double) | ($double $op 0.3) | ($float $op $d) | (double) ($f $op $f)
    near($doubles) | wide($double, $float) | (- $double) | ($doubles = $double) | ($d % 0.3) | Math.sqrt(Math.abs($double)) | Math.pow($d, 2) | ($test ? $double : $d)
test: ($float $compares $float) | ($f $op $f) $compares $f | ($f / 3f) == ($f / 3f) | ($double $compares $double) | ($float $compares $d) | ($i $compares $small)
statement:
 *6 $f = near($float3); | $d = near($double3); | $floats = $float2;
 *2 $doubles = $double2; | $doubles = $float2; | $floats = (float) $double2; | $floats += $f; | add($float2); | add($double2); | $i = (int) $float2;
    { float @m = $f $op $f; $floats = @m; if (@m $compares $f) $i++; } | { double @m = $d $op $f; $floats = (float) @m; $d = near(@m); }
 *2 if ($test2) { $body } else { $body } | for (int @k = 0; @k < 6; @k++) { $body }
    for (int @k = 0; @k < 8; @k++) { $f = near($f $op Generated.fa[@k]); Generated.fa[@k] = $f $op $f; } | try { $body } catch ($exception @e) { $body }
    for (int @k = 0; @k < 8; @k++) f += Generated.fa[@k]; f = near(f); | for (int @k = 0; @k < $small; @k++) e = e / 3 + $f * Generated.da[@k]; e = near(e);
    for (int @k = 0; @k < 8; @k++) { g = g * 0.7f - Generated.fa[@k]; Generated.da[@k] = g; } g = near(g);
    for (int @k = 0; @k < 6; @k++) { h = h / 3 + (float) u; u = u / 7 + h; } h = near(h); u = near(u);
code: $statements $statements add($f); return $result; | $statements $statements $statements add($f); add($d); return $result;
"""
