/**
 * Conway's game of life: a glider gun shoots its first gliders. An argument tells after how many generations
 * to look.
 */
public class Life {
    private static final int WIDTH = 72;
    private static final int HEIGHT = 30;
    private static final String[] GUN = {
        "........................O...........",
        "......................O.O...........",
        "............OO......OO............OO",
        "...........O...O....OO............OO",
        "OO........O.....O...OO..............",
        "OO........O...O.OO....O.O...........",
        "..........O.....O.......O...........",
        "...........O...O....................",
        "............OO......................",
    };

    private static int neighbours(boolean[][] cells, int row, int column) {
        int count = cells[row][column] ? -1 : 0;
        for (int i = row - 1; i <= row + 1; i++) {
            for (int k = column - 1; k <= column + 1; k++) {
                if (i >= 0 && i < HEIGHT && k >= 0 && k < WIDTH && cells[i][k]) count++;
            }
        }
        return count;
    }

    private static boolean[][] next(boolean[][] cells) {
        boolean[][] next = new boolean[HEIGHT][WIDTH];
        for (int row = 0; row < HEIGHT; row++) {
            for (int column = 0; column < WIDTH; column++) {
                int neighbours = neighbours(cells, row, column);
                next[row][column] = neighbours == 3 || neighbours == 2 && cells[row][column];
            }
        }
        return next;
    }

    public static void main(String[] args) {
        int generations = args.length > 0 ? Integer.parseInt(args[0]) : 100;
        boolean[][] cells = new boolean[HEIGHT][WIDTH];
        for (int row = 0; row < GUN.length; row++) {
            for (int i = 0; i < GUN[row].length(); i++) cells[row + 1][i + 1] = GUN[row].charAt(i) == 'O';
        }
        for (int i = 0; i < generations; i++) cells = next(cells);

        int alive = 0;
        for (int row = 0; row < HEIGHT; row++) {
            StringBuffer line = new StringBuffer();
            for (int column = 0; column < WIDTH; column++) {
                line.append(cells[row][column] ? 'O' : '.');
                if (cells[row][column]) alive++;
            }
            System.out.println(line);
        }
        System.out.println("generation " + generations + ", " + alive + " alive");
    }
}
