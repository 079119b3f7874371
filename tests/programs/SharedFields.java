// run:
// run: VORL_COMPILEOPT=NCHA
// A field that an inlined method reads and its caller reads again: each names it by the constant pool of its own class.

class Account {
    int opened;
    long balance = 7;

    long after(int days) { return balance * days; }
}

public class SharedFields {
    static long sum(Account account, int[] days) {
        long sum = 0;
        for (int round = 0; round < 3; round++) {
            sum += account.after(round);
            int i = days == null ? 0 : days.length;
            while (i > 0) {
                i--;
                sum += days[i] - (int) account.balance;
            }
        }
        return sum;
    }

    public static void main(String[] args) {
        System.out.println(sum(new Account(), new int[] {1, 20, 300}));
        System.out.println(sum(new Account(), null));
    }
}
