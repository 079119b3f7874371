import java.util.Enumeration;
import java.util.Hashtable;
import java.util.Vector;

/** Goods by name, orders that take from them, and lists of them in different orders. */
public class Warehouse extends Kernel {
    static class Article {
        final String name;
        final int price;
        int stock, sold;

        Article(String name, int price, int stock) {
            this.name = name;
            this.price = price;
            this.stock = stock;
        }
    }

    interface Order {
        boolean isBefore(Article a, Article b);
    }

    static class ByName implements Order {
        public boolean isBefore(Article a, Article b) { return a.name.compareTo(b.name) < 0; }
    }

    static class ByTurnover implements Order {
        public boolean isBefore(Article a, Article b) {
            int difference = a.sold * a.price - b.sold * b.price;
            return difference != 0 ? difference > 0 : a.name.compareTo(b.name) < 0;
        }
    }

    static class Store {
        private final Hashtable articles = new Hashtable();

        void add(Article article) { articles.put(article.name, article); }

        /** How many of them there were to sell. */
        int sell(String name, int count) {
            Article article = (Article) articles.get(name);
            if (article == null) return 0;
            if (count > article.stock) count = article.stock;
            article.stock -= count;
            article.sold += count;
            return count;
        }

        Vector list(Order order) {
            Vector list = new Vector();
            for (Enumeration all = articles.elements(); all.hasMoreElements();) {
                Article article = (Article) all.nextElement();
                int place = 0;
                int end = list.size();
                while (place < end) {
                    int middle = (place + end) / 2;
                    if (order.isBefore((Article) list.elementAt(middle), article))
                        place = middle + 1;
                    else
                        end = middle;
                }
                list.insertElementAt(article, place);
            }
            return list;
        }
    }

    private static final String[] KINDS = {"lamp", "chair", "kettle", "rope", "brush", "mirror", "ladder"};
    private static final String[] COLORS = {"red ", "blue ", "green ", "white ", "black ", "brown "};

    private static int checksum(Vector list) {
        int checksum = list.size();
        for (int i = 0; i < list.size(); i++) {
            Article article = (Article) list.elementAt(i);
            checksum = 31 * checksum + article.name.hashCode() + article.sold;
        }
        return checksum;
    }

    int round() {
        Store store = new Store();
        for (int i = 0; i < 42; i++)
            store.add(new Article(COLORS[i % 6] + KINDS[i % 7], 5 + i * 13 % 40, 30 + i));
        int sold = 0;
        for (int i = 0; i < 1500; i++) sold += store.sell(COLORS[i * i % 6].concat(KINDS[i % 7]), 1 + i % 4);
        return sold + 3 * checksum(store.list(new ByName())) + 5 * checksum(store.list(new ByTurnover()));
    }

    public static void main(String[] args) { new Warehouse().measure(args); }
}
