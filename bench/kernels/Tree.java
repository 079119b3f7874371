/** A search tree is built once a round and then asked: pointers followed, nulls tested. */
public class Tree extends Kernel {
    static class Node {
        final int key;
        int found;
        Node left, right;

        Node(int key) { this.key = key; }
    }

    private static Node insert(Node root, int key) {
        Node node = new Node(key);
        if (root == null) return node;
        Node at = root;
        while (true) {
            if (key < at.key) {
                if (at.left == null) {
                    at.left = node;
                    return root;
                }
                at = at.left;
            } else {
                if (at.right == null) {
                    at.right = node;
                    return root;
                }
                at = at.right;
            }
        }
    }

    private static Node find(Node node, int key) {
        while (node != null && node.key != key) node = key < node.key ? node.left : node.right;
        return node;
    }

    private static int checksum(Node node) {
        if (node == null) return 0;
        return 31 * checksum(node.left) + node.key * node.found + 17 * checksum(node.right);
    }

    int round() {
        Node root = null;
        for (int i = 0; i < 1000; i++) root = insert(root, i * i * 1597 % 4001);
        for (int i = 0; i < 12000; i++) {
            Node node = find(root, i % 4001);
            if (node != null) node.found++;
        }
        return checksum(root);
    }

    public static void main(String[] args) { new Tree().measure(args); }
}
