"""Vector and Hashtable with keys of several classes, some of them equal, some with the same hash code."""

RULES = r"""
variables+: java.util.Vector v = new java.util.Vector($small) | java.util.Hashtable h = new java.util.Hashtable($small + 1)
    Object t = aThing()
thing: new Integer($key) | new Integer($key) | new Integer($key) | "ab" | ("" + $key) | new $classKey($key)
    new $classKey($key) | t | o | new Long($key)
key: 0 | 1 | 2 | 3 | 101 | 102 | -1 | 7 | $i | $counter | ($i & 3)
place: 0 | 1 | $small | v.size() - 1 | v.size() | $counter | ($i & 3) | -1
int: $i | $i | $small | v.size() | h.size() | v.indexOf($thing) | v.lastIndexOf($thing) | (v.contains($thing) ? 1 : 0)
    (h.containsKey($thing) ? 1 : 0) | (h.get($thing) == null ? 3 : 4)
    ((Integer) h.get($thing)).intValue() | v.elementAt($place).hashCode() | (h.contains($thing) ? 5 : 6) | ($int + $int)
test: $int $compares $int | h.isEmpty() | v.isEmpty() | t == null | v.removeElement($thing) | t instanceof Integer
    $thing.equals($thing)
statement:
 *4 v.addElement($thing); | h.put($thing, $thing); | t = h.get($thing);
 *2 t = v.elementAt($place); | h.remove($thing); | v.insertElementAt($thing, $place); | v.removeElementAt($place);
 *2 v.setElementAt($thing, $place); | $i = $int2;
    t = v.firstElement(); | t = v.lastElement(); | v.setSize($i & 7); | v.trimToSize(); | h.clear();
    v.removeAllElements(); | add("" + v); | log($int1);
    for (java.util.Enumeration @e = h.keys(); @e.hasMoreElements();) $i += h.get(@e.nextElement()).toString().length();
    for (java.util.Enumeration @e = v.elements(); @e.hasMoreElements();) { t = @e.nextElement(); if (--fuel < 0) break; \
        $statement }
 *2 if ($test1) { $body } | for (int @k = 0; @k < $rounds; @k++) { $body }
 *2 try { $body } catch (RuntimeException @e) { $body }
code: $statements $statements $statements $statements $end
    try { $statements $statements $statements } catch (RuntimeException @e) { $statement } $end
end: add("" + v.size() + h.size() + v); return $result;
classes:
    class $classKey { int h; $classKey(int h) { this.h = h; } public int hashCode() { return h & 3; } \
        public boolean equals(Object o) { return o instanceof $classKey && (($classKey) o).h == h; } public String \
        toString() { return "K" + h; } }
"""
