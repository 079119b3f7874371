package java.util;

/**
 * The compiler has bodies of its own for some of these methods, and reads the first two fields by their
 * place.
 */
public class Vector implements Cloneable {
    protected Object[] elementData;
    protected int elementCount;
    protected int capacityIncrement;  // 0: doubles

    public Vector() { this(10); }

    public Vector(int capacity) { this(capacity, 0); }

    public Vector(int capacity, int capacityIncrement) {
        this.elementData = new Object[capacity];
        this.capacityIncrement = capacityIncrement;
    }

    /** Methods that the compiler replaces look themselves, so that their traces are the same. */
    private void check(int index) {
        if (index < 0 || index >= elementCount)
            throw new ArrayIndexOutOfBoundsException(String.valueOf(index));
    }

    public final synchronized int size() { return elementCount; }

    public final synchronized boolean isEmpty() { return elementCount == 0; }

    public final synchronized int capacity() { return elementData.length; }

    public final synchronized void ensureCapacity(int least) {
        if (least > elementData.length) grow(least);
    }

    private void grow(int least) {
        int capacity = elementData.length;
        resize(Math.max(least, capacity + (capacityIncrement > 0 ? capacityIncrement : capacity)));
    }

    public final synchronized void trimToSize() { resize(elementCount); }

    private void resize(int capacity) {
        Object[] data = new Object[capacity];
        System.arraycopy(elementData, 0, data, 0, elementCount);
        elementData = data;
    }

    public final synchronized void setSize(int size) {
        ensureCapacity(size);
        for (int i = size; i < elementCount; i++) elementData[i] = null;
        elementCount = size;
    }

    public final synchronized void copyInto(Object[] array) {
        System.arraycopy(elementData, 0, array, 0, elementCount);
    }

    public final synchronized Enumeration elements() { return new VectorEnumeration(this); }

    public final synchronized boolean contains(Object element) { return indexOf(element, 0) >= 0; }

    public final synchronized int indexOf(Object element) { return indexOf(element, 0); }

    public final synchronized int indexOf(Object element, int from) {
        for (int i = from; i < elementCount; i++) {
            if (element.equals(elementData[i])) return i;
        }
        return -1;
    }

    public final synchronized int lastIndexOf(Object element) {
        return lastIndexOf(element, elementCount - 1);
    }

    public final synchronized int lastIndexOf(Object element, int from) {
        for (int i = from; i >= 0; i--) {
            if (element.equals(elementData[i])) return i;
        }
        return -1;
    }

    public final synchronized Object elementAt(int index) {
        if (index < 0 || index >= elementCount) throw new ArrayIndexOutOfBoundsException(String.valueOf(index));
        return elementData[index];
    }

    public final synchronized Object firstElement() {
        if (elementCount == 0) throw new NoSuchElementException();
        return elementData[0];
    }

    public final synchronized Object lastElement() {
        if (elementCount == 0) throw new NoSuchElementException();
        return elementData[elementCount - 1];
    }

    public final synchronized void setElementAt(Object element, int index) {
        check(index);
        elementData[index] = element;
    }

    public final synchronized void removeElementAt(int index) {
        if (index < 0 || index >= elementCount) throw new ArrayIndexOutOfBoundsException(String.valueOf(index));
        System.arraycopy(elementData, index + 1, elementData, index, elementCount - index - 1);
        elementData[--elementCount] = null;
    }

    public final synchronized void insertElementAt(Object element, int index) {
        if (index != elementCount) check(index);
        ensureCapacity(elementCount + 1);
        System.arraycopy(elementData, index, elementData, index + 1, elementCount - index);
        elementData[index] = element;
        elementCount++;
    }

    public final synchronized void addElement(Object element) {
        int index = elementCount;
        if (index == elementData.length) grow(index + 1);
        elementCount = index + 1;
        elementData[index] = element;
    }

    public final synchronized boolean removeElement(Object element) {
        int index = indexOf(element, 0);
        if (index < 0) return false;
        removeElementAt(index);
        return true;
    }

    public final synchronized void removeAllElements() { setSize(0); }

    public synchronized Object clone() {
        try {
            Vector copy = (Vector) super.clone();
            copy.elementData = (Object[]) elementData.clone();
            return copy;
        } catch (CloneNotSupportedException e) {
            throw new InternalError();
        }
    }

    public final synchronized String toString() {
        StringBuffer text = new StringBuffer("[");
        for (int i = 0; i < elementCount; i++) {
            if (i > 0) text.append(", ");
            text.append(elementData[i]);
        }
        return text.append(']').toString();
    }
}

class VectorEnumeration implements Enumeration {
    private final Vector vector;
    private int next;

    VectorEnumeration(Vector vector) { this.vector = vector; }

    public boolean hasMoreElements() { return next < vector.elementCount; }

    public Object nextElement() {
        synchronized (vector) {
            if (next >= vector.elementCount) throw new NoSuchElementException();
            return vector.elementData[next++];
        }
    }
}
