"""Methods of all sizes that call those before them and themselves, with any parameters, and with locks."""

RULES = r"""
type: int | int | int | long | double | Thing
modifiers: static | static | static final | static synchronized
variables+: int few = 3
code:
 *3 return $result;
 *2 $statement return $result;
 *3 $fuel $statements $statements return $result;
    if (few <= $small) return $result; return $once;
    if (few <= 0) return $result; $fuel $statements return $again;
    if (few > $small) { $fuel $body return $again; } return $result;
    if (few <= 1) return $result; $fuel $statement return $again;
fuel: if (--fuel < 0) return $result;
again: $once | $once | AGAIN + AGAIN | AGAIN * 2 - AGAIN
once: AGAIN | AGAIN | $number + AGAIN | AGAIN - few | few + AGAIN + few | AGAIN * 3
int+: $callint | $callint | $callint
long+: $calllong | $calllong
double+: cut($calldouble)
thing+: $callthing
statement+:
 *3 $i = $callint; | $callint; | $callthing;
    if (held(o) + held(p) + held(plain) > 0) log(7);
loop: for (int @k = 0; @k < $rounds; @k++) { $rest } | for (int @k = 0; @k < $rounds; @k++) { $callint; }
"""


def recursion(name):
    return lambda writer, _: "AGAIN" if writer.type == "Thing" else writer.fill(*writer.random.choice(writer.rules[name]), 1)


def call(result):
    """Writes calls of the last methods that answer this, or of one of the vocabulary."""

    def write(writer, depth):
        found = [i for i, (other, _, cost) in enumerate(writer.methods) if other == result and cost < 30][-12:]
        if not found or depth <= 0:
            return {"int": "twice(few)", "long": "plain.wide(5, few)", "double": "cut(0.5)", "Thing": "plain.me()"}[result]
        number = writer.random.choice(found)
        rules = {"int few": "rounds", "int[]": "a", "int[][]": "m"}
        names = [rules.get(name) or rules.get(name.split()[0], name.split()[0].lower()) for name in writer.methods[number][1]]
        return f"m{number}({', '.join(writer.text(name, depth - 2) for name in names)})"

    return write


FUNCTIONS = {name: recursion(name) for name in ("once", "again")}
FUNCTIONS |= {f"call{type.lower()}": call(type) for type in ("int", "long", "double", "Thing")}
