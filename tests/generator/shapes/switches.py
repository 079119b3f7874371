"""Switches with keys of all kinds, asked at every key and beside it."""

RULES = r"""
variables+: int v = near(new int[] {$asked})
code: $before switch (v) { $keys } $after return $result;
    $before switch (v) { $keys } $after switch (v) { $keys } $after return $result;
before: | | v += 3; | v ^= 1; | v = -v; | v &= 15; | if (v < 0) v = 5; | v = i;
after: | | k += v; | for (int @k = 0; @k < 3; @k++) { switch (v + @k) { $keys } }
to: k | k | k | i0 | a[3] | o.i | j
"""


def number(key):
    return "0x80000000" if key == -(2**31) else str(key)


def keys(writer, _):
    random = writer.random
    count = random.choice([1, 2, 3, 4, 5, 8, 9, 10, 11, 12, 15, 20, 40, 98, 99, 100, 101, 130])
    step = random.choice([1, 1, 1, 1, 2, 3, 7, 1000, 40000000 if count < 50 else 1000])
    first = random.choice([0, 0, 1, -1, 5, -3, -count, -(2**31), 2**31 - 1 - (count - 1) * step, 1000, -1000])
    chosen = {first + i * step for i in range(count) if i == 0 or random.random() < 0.9}
    chosen |= set(random.choice([[], [], [], [2**31 - 1], [-(2**31)]]))
    chosen = sorted(key for key in chosen if -(2**31) <= key < 2**31)
    writer.asked = chosen
    to, values = writer.text("to"), [random.randrange(-3, 4) for _ in range(random.choice([1, 2, 3, 50]))]
    form = random.choice(["{to} = {value}; break;"] * 4 + ["return {value};", "{to} += {value};", "{to} = twice({value}); break;"])
    parts = []
    for key in chosen:
        text = form.format(to=to, value=random.choice(values))
        parts.append(f"case {number(key)}: {text if random.random() < 0.95 else ''}")
    if random.random() < 0.8:
        parts.insert(random.randrange(len(parts) + 1), f"default: {to} = 99; break;")
    return "\n".join(parts)


FUNCTIONS = {"keys": keys, "asked": lambda writer, _: ", ".join(map(number, writer.asked))}
