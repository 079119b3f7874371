/** Switches of every size and density, asked for each key, its neighbours and the ends of int. */
public class Switches {
    private static final int MIN = Integer.MIN_VALUE, MAX = Integer.MAX_VALUE;

    private static int choose(int shape, int i) {
        int kept = i * 31;  // still needed behind the switch, as is `i`
        int found = -1;
        switch (shape) {
        case 0:
            switch (i) {
            default: found = -2;
            }
            break;
        case 1:
            switch (i) {
            case MIN: found = 0; break;
            case MAX: found = 1; break;
            }
            break;
        case 2:
            switch (i) {
            case 7: found = 0; break;
            case 8: found = 1; break;
            case 9: found = 2; break;
            case 10: found = 3; break;
            }
            break;
        case 3:
            switch (i) {
            case -2: found = 0; break;
            case -1: found = 1; break;
            case 0: found = 2; break;
            case 1: found = 3; break;
            case 2: found = 4; break;
            }
            break;
        case 4:  // eight keys within eleven
            switch (i) {
            case 100: found = 0; break;
            case 101: found = 1; break;
            case 102: found = 2; break;
            case 104: found = 3; break;
            case 105: found = 4; break;
            case 107: found = 5; break;
            case 109: found = 6; break;
            case 110: found = 7; break;
            }
            break;
        case 5:  // nine that end at the greatest int
            switch (i) {
            case MAX - 11: found = 0; break;
            case MAX - 10: found = 1; break;
            case MAX - 9: found = 2; break;
            case MAX - 7: found = 3; break;
            case MAX - 6: found = 4; break;
            case MAX - 5: found = 5; break;
            case MAX - 3: found = 6; break;
            case MAX - 1: found = 7; break;
            case MAX: found = 8; break;
            }
            break;
        case 6:  // nine far apart
            switch (i) {
            case MIN: found = 0; break;
            case -70000: found = 1; break;
            case -300: found = 2; break;
            case -1: found = 3; break;
            case 40: found = 4; break;
            case 5000: found = 5; break;
            case 600000: found = 6; break;
            case 70000000: found = 7; break;
            case MAX: found = 8; break;
            }
            break;
        case 7:  // ninety-nine that all do the same
            switch (i) {
            case 3: case 20: case 55: case 108: case 179: case 268: case 375: case 500: case 643: case 804:
            case 983: case 1180: case 1395: case 1628: case 1879: case 2148: case 2435: case 2740: case 3063: case 3404:
            case 3763: case 4140: case 4535: case 4948: case 5379: case 5828: case 6295: case 6780: case 7283: case 7804:
            case 8343: case 8900: case 9475: case 10068: case 10679: case 11308: case 11955: case 12620: case 13303: case 14004:
            case 14723: case 15460: case 16215: case 16988: case 17779: case 18588: case 19415: case 20260: case 21123: case 22004:
            case 22903: case 23820: case 24755: case 25708: case 26679: case 27668: case 28675: case 29700: case 30743: case 31804:
            case 32883: case 33980: case 35095: case 36228: case 37379: case 38548: case 39735: case 40940: case 42163: case 43404:
            case 44663: case 45940: case 47235: case 48548: case 49879: case 51228: case 52595: case 53980: case 55383: case 56804:
            case 58243: case 59700: case 61175: case 62668: case 64179: case 65708: case 67255: case 68820: case 70403: case 72004:
            case 73623: case 75260: case 76915: case 78588: case 80279: case 81988: case 83715: case 85460: case 87223:
                found = 0;
            }
            break;
        case 8:  // a hundred, and half of them fall through
            switch (i) {
            case 3: case 20: case 55: case 108: case 179: case 268: case 375: case 500: case 643: case 804:
            case 983: case 1180: case 1395: case 1628: case 1879: case 2148: case 2435: case 2740: case 3063: case 3404:
            case 3763: case 4140: case 4535: case 4948: case 5379: case 5828: case 6295: case 6780: case 7283: case 7804:
            case 8343: case 8900: case 9475: case 10068: case 10679: case 11308: case 11955: case 12620: case 13303: case 14004:
            case 14723: case 15460: case 16215: case 16988: case 17779: case 18588: case 19415: case 20260: case 21123: case 22004:
                found += 5;
            case 22903: case 23820: case 24755: case 25708: case 26679: case 27668: case 28675: case 29700: case 30743: case 31804:
            case 32883: case 33980: case 35095: case 36228: case 37379: case 38548: case 39735: case 40940: case 42163: case 43404:
            case 44663: case 45940: case 47235: case 48548: case 49879: case 51228: case 52595: case 53980: case 55383: case 56804:
            case 58243: case 59700: case 61175: case 62668: case 64179: case 65708: case 67255: case 68820: case 70403: case 72004:
            case 73623: case 75260: case 76915: case 78588: case 80279: case 81988: case 83715: case 85460: case 87223: case 89004:
                found++;
            }
            break;
        }
        return kept == i * 31 ? found : -1000;
    }

    private static final int[][] KEYS = {
        {},
        {MIN, MAX},
        {7, 8, 9, 10},
        {-2, -1, 0, 1, 2},
        {100, 101, 102, 104, 105, 107, 109, 110},
        {MAX - 11, MAX - 10, MAX - 9, MAX - 7, MAX - 6, MAX - 5, MAX - 3, MAX - 1, MAX},
        {MIN, -70000, -300, -1, 40, 5000, 600000, 70000000, MAX},
    };

    private static int expected(int shape, int i) {
        if (shape == 0) return -2;
        if (shape < 7) {
            for (int k = 0; k < KEYS[shape].length; k++) if (KEYS[shape][k] == i) return k;
            return -1;
        }
        for (int k = 0; k < (shape == 7 ? 99 : 100); k++) if (key(k) == i) return shape == 7 ? 0 : k < 50 ? 5 : 0;
        return -1;
    }

    private static int key(int k) { return 9 * k * k + 8 * k + 3; }

    private static void probe(int shape, int i) { Check.equal("shape " + shape + " at " + i, choose(shape, i), expected(shape, i)); }

    public static void main(String[] args) {
        for (int shape = 0; shape < 9; shape++) {
            int[] ends = {MIN, MIN + 1, -1, 0, 1, MAX - 1, MAX};
            for (int i = 0; i < ends.length; i++) probe(shape, ends[i]);
            int n = shape < 7 ? KEYS[shape].length : 100;
            for (int k = 0; k < n; k++) {
                int key = shape < 7 ? KEYS[shape][k] : key(k);
                for (int near = -1; near <= 1; near++) probe(shape, key + near);
            }
        }
        Check.done();
    }
}
