package java.util;

public class Stack extends Vector {
    public Object push(Object element) {
        addElement(element);
        return element;
    }

    public synchronized Object pop() {
        Object top = peek();
        removeElementAt(size() - 1);
        return top;
    }

    public synchronized Object peek() {
        if (size() == 0) throw new EmptyStackException();
        return elementAt(size() - 1);
    }

    public boolean empty() { return size() == 0; }

    /** How far below the top, counted from 1; -1 when it is not there. */
    public synchronized int search(Object element) {
        int index = lastIndexOf(element);
        return index < 0 ? -1 : size() - index;
    }
}
