package java.util;

public class Hashtable extends Dictionary implements Cloneable {
    private HashtableEntry[] table;
    private int count;
    private final float loadFactor;

    public Hashtable() { this(101); }

    public Hashtable(int capacity) { this(capacity, 0.75f); }

    public Hashtable(int capacity, float loadFactor) {
        if (capacity <= 0 || !(loadFactor > 0)) throw new IllegalArgumentException();
        this.loadFactor = loadFactor;
        table = new HashtableEntry[capacity];
    }

    public int size() { return count; }

    public boolean isEmpty() { return count == 0; }

    public synchronized Enumeration keys() { return new HashtableEnumeration(table, true); }

    public synchronized Enumeration elements() { return new HashtableEnumeration(table, false); }

    private HashtableEntry find(Object key, int hash) {
        HashtableEntry[] table = this.table;
        HashtableEntry entry = table[(hash & 0x7FFFFFFF) % table.length];
        while (entry != null && !(entry.hash == hash && entry.key.equals(key))) entry = entry.next;
        return entry;
    }

    public synchronized boolean containsKey(Object key) { return find(key, key.hashCode()) != null; }

    public synchronized boolean contains(Object value) {
        if (value == null) throw new NullPointerException();
        for (int i = 0; i < table.length; i++) {
            for (HashtableEntry entry = table[i]; entry != null; entry = entry.next) {
                if (entry.value.equals(value)) return true;
            }
        }
        return false;
    }

    /** Short, for callers to take in: then nobody needs the Integer that many make for this call alone. */
    public Object get(Object key) {
        if (key instanceof Integer) {
            Object value = valueOf(((Integer) key).intValue());
            if (value != this) return value;
        }
        return valueOf(key);
    }

    private synchronized Object valueOf(Object key) {
        int hash = key.hashCode();
        HashtableEntry[] table = this.table;  // as find does: what everybody calls shall call little
        HashtableEntry entry = table[(hash & 0x7FFFFFFF) % table.length];
        for (; entry != null; entry = entry.next) {
            if (entry.hash == hash && entry.key.equals(key)) return entry.value;
        }
        return null;
    }

    /** Of an Integer; or this table, where a key of another class has to be asked whether it equals that. */
    private synchronized Object valueOf(int key) {
        HashtableEntry[] table = this.table;
        HashtableEntry entry = table[(key & 0x7FFFFFFF) % table.length];
        for (; entry != null; entry = entry.next) {
            if (entry.hash != key) continue;
            if (!(entry.key instanceof Integer)) return this;
            if (((Integer) entry.key).intValue() == key) return entry.value;
        }
        return null;
    }

    /** Answers the value that the key had before. */
    public synchronized Object put(Object key, Object value) {
        if (value == null) throw new NullPointerException();
        int hash = key.hashCode();
        HashtableEntry entry = find(key, hash);
        if (entry != null) {
            Object old = entry.value;
            entry.value = value;
            return old;
        }
        if (count >= table.length * loadFactor) rehash();
        link(new HashtableEntry(key, hash, value));
        count++;
        return null;
    }

    private void link(HashtableEntry entry) {
        HashtableEntry[] table = this.table;
        int place = (entry.hash & 0x7FFFFFFF) % table.length;
        entry.next = table[place];
        table[place] = entry;
    }

    /** Calls nobody on the way: where the stack ended then, the entries would be lost. */
    protected void rehash() {
        HashtableEntry[] old = table, larger = new HashtableEntry[2 * old.length + 1];
        for (int i = 0; i < old.length; i++) {
            for (HashtableEntry entry = old[i]; entry != null;) {
                HashtableEntry next = entry.next;
                int place = (entry.hash & 0x7FFFFFFF) % larger.length;
                entry.next = larger[place];
                larger[place] = entry;
                entry = next;
            }
        }
        table = larger;
    }

    public synchronized Object remove(Object key) {
        int hash = key.hashCode();
        int place = (hash & 0x7FFFFFFF) % table.length;
        HashtableEntry previous = null;
        for (HashtableEntry entry = table[place]; entry != null; previous = entry, entry = entry.next) {
            if (entry.hash != hash || !entry.key.equals(key)) continue;
            if (previous == null) {
                table[place] = entry.next;
            } else {
                previous.next = entry.next;
            }
            count--;
            return entry.value;
        }
        return null;
    }

    public synchronized void clear() {
        for (int i = 0; i < table.length; i++) table[i] = null;
        count = 0;
    }

    public synchronized Object clone() {
        try {
            Hashtable copy = (Hashtable) super.clone();
            copy.table = new HashtableEntry[table.length];
            for (int i = 0; i < table.length; i++) {
                for (HashtableEntry entry = table[i]; entry != null; entry = entry.next) {
                    copy.link(new HashtableEntry(entry.key, entry.hash, entry.value));
                }
            }
            return copy;
        } catch (CloneNotSupportedException e) {
            throw new InternalError();
        }
    }

    public synchronized String toString() {
        StringBuffer text = new StringBuffer("{");
        for (Enumeration keys = keys(); keys.hasMoreElements();) {
            Object key = keys.nextElement();
            if (text.length() > 1) text.append(", ");
            text.append(key).append('=').append(get(key));
        }
        return text.append('}').toString();
    }
}

class HashtableEntry {
    final Object key;
    final int hash;
    Object value;
    HashtableEntry next;

    HashtableEntry(Object key, int hash, Object value) {
        this.key = key;
        this.hash = hash;
        this.value = value;
    }
}

class HashtableEnumeration implements Enumeration {
    private final HashtableEntry[] table;
    private final boolean keys;
    private int place;
    private HashtableEntry next;

    HashtableEnumeration(HashtableEntry[] table, boolean keys) {
        this.table = table;
        this.keys = keys;
    }

    public boolean hasMoreElements() {
        if (next != null) return true;
        HashtableEntry[] table = this.table;
        int place = this.place;
        HashtableEntry entry = null;
        while (entry == null && place < table.length) entry = table[place++];
        this.place = place;
        next = entry;
        return entry != null;
    }

    public Object nextElement() {
        if (!hasMoreElements()) throw new NoSuchElementException();
        HashtableEntry entry = next;
        next = entry.next;
        return keys ? entry.key : entry.value;
    }
}
