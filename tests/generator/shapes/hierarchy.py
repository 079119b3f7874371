"""Virtual methods that are inlined, and overridden by classes that are loaded in the middle of the calls."""

RULES = r"""
variables+: int t = 0
code: for (int @i = 0; @i < 15; @i++) { $calls } return t;
    for (int @i = 0; @i < 15; @i++) { $calls if ((@i & 3) == 3) $group.load(@i); $calls } return t;
    for (int @i = 0; @i < 9; @i++) { $calls } t += $call; $group.load(n); t += $call; return t;
calls: t = t * 31 + $call; | t = t * 31 + $call; t += $call; | t ^= $call; t -= $call; t = t * 3 + $call;
call: $group.all[$which].g$digit($amount, $group.all[$which])
which: $counter & 3 | 0 | 3 | ($counter + 1) & 3 | 1
amount: $counter | $counter & 7 | 4
digit: 0 | 1 | 2
classes: $groups

# What the methods of such classes do: `inner` calls one that comes before.
simple: n | f | f + n | n * 3 | f ^ n | 7
inner: $to$lower($less, $whom)
to: | o.
whom: o | this
less: n | n - 1 | f & 7 | 3
within:
 *3 return $simple; | return $inner + $inner;
 *2 if (n > 2) return $inner; f++; return $simple; | int s = 0; for (int i = 0; i < (n & 3); i++) s += $inner; return s;
    f = $simple; return n; | $group.load(n); return $simple; | return $inner ^ $simple;
    if (n > 2) return $inner; o.f += n; return $simple;
    if (n <= 0 || n > 20) return f; return $simple - $to$same(n - 1, o); | return $super + $simple;
"""


def groups(writer, _):
    return "\n".join(map(lambda number: classes(writer, number), range(len(writer.methods))))


def classes(writer, number):
    """A class with three methods, and up to three that override some of them."""
    group = writer.fixed["group"] = f"{writer.fixed['class']}B{number}"
    locked = writer.random.choice(["", "", "", "synchronized "])

    def methods(names, inherits):
        texts = []
        for k in names:
            writer.fixed["same"] = f"g{k}"
            writer.fixed["super"] = f"super.g{k}(n, o)" if inherits else "f"
            writer.fixed["lower"] = f"g{writer.random.randrange(k)}" if k else "plain"
            texts.append(f"{locked}int g{k}(int n, {group} o) {{ {writer.text('within')} }}")
        return "\n".join([*texts, "}"])

    count = writer.random.choice([1, 2, 3])
    texts = [
        f"class {group} {{ int f = {number % 6}; static int calls, loaded; int plain(int n, {group} o) {{ return n - 1; }}\n"
        f"static {group}[] all = {{new {group}(), new {group}(), new {group}(), new {group}()}};\n"
        f"static void load(int n) {{ if (++calls < {writer.random.randint(2, 12)} * (loaded + 1) || loaded == {count}) return;\n"
        f'try {{ all[loaded] = ({group}) Class.forName("{group}S" + loaded).newInstance(); loaded++; }}\n'
        f"catch (Exception e) {{ throw new Error(e.toString()); }} }}\n" + methods(range(3), False)
    ]
    above = [group]
    for k in range(count):
        names = [name for name in range(3) if writer.random.random() < 0.5] or [0]
        texts.append(f"class {group}S{k} extends {writer.random.choice(above)} {{\n{methods(names, True)}")
        above.append(f"{group}S{k}")
    del writer.fixed["group"]
    return "\n".join(texts)


FUNCTIONS = {"groups": groups, "group": lambda writer, _: f"{writer.fixed['class']}B{len(writer.methods)}"}
