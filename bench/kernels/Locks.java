/** Synchronized methods, nested, and blocks, on objects that no other thread wants. */
public class Locks extends Kernel {
    static class Account {
        private int balance;

        synchronized int balance() { return balance; }

        synchronized void deposit(int amount) { balance = balance() + amount; }
    }

    int round() {
        Account a = new Account();
        Account b = new Account();
        for (int i = 0; i < 10000; i++) {
            a.deposit(i);
            synchronized (b) {
                b.balance ^= a.balance();
            }
        }
        return b.balance();
    }

    public static void main(String[] args) { new Locks().measure(args); }
}
