// The program `morav`.

int main() { return 0; }
