#include <ctype.h>
#include <string.h>

#include "kernel.h"

// ---- A line is set from words that lie in the text

struct word {
    const char *begin;
    int length;
};

struct line {
    struct word words[64];
    int count, width;
};

static bool fits(const struct line *line, int length, int limit) {
    return line->count == 0 || line->width + 1 + length <= limit;
}

static void add(struct line *line, struct word word) {
    line->width += word.length + (line->count > 0);
    line->words[line->count++] = word;
}

// With as many blanks more as the line is too short, spread from the left.
static void spread(const struct line *line, int limit, char *text) {
    const int gaps = line->count - 1, missing = limit - line->width;
    for (int i = 0; i <= gaps; ++i) {
        memcpy(text, line->words[i].begin, line->words[i].length);
        text += line->words[i].length;
        if (i == gaps) break;
        const int blanks = 1 + missing / gaps + (i < missing % gaps);
        memset(text, ' ', blanks);
        text += blanks;
    }
    *text = 0;
}

// ---- Pages and styles

struct page {
    int lines;
    uint32_t checksum;
};

struct style {
    int width;
    void (*finish)(struct page *, const struct line *, int width);
};

static void print(struct page *page, const char *line) {
    ++page->lines;
    for (; *line; ++line) page->checksum = 31 * page->checksum + *line;
}

static void finish_plain(struct page *page, const struct line *line, int width) {
    char text[128];
    spread(line, width, text);
    print(page, text);
}

static void finish_quote(struct page *page, const struct line *line, int width) {
    char text[128] = "  | ";
    spread(line, width, text + 4);
    print(page, text);
}

static void finish_heading(struct page *page, const struct line *line, int width) {
    (void)width;
    char text[128];
    spread(line, line->width, text);
    for (char *c = text; *c; ++c) *c = toupper(*c);
    print(page, text);
    memset(text, '=', strlen(text));
    print(page, text);
}

static void set(struct page *page, const char *text, const char *end, const struct style *style) {
    struct line line = {.count = 0};
    while (true) {
        while (text < end && *text == ' ') ++text;
        if (text == end) break;
        struct word word = {text, 0};
        while (text < end && *text != ' ') ++text;
        word.length = text - word.begin;
        if (!fits(&line, word.length, style->width)) {
            style->finish(page, &line, style->width);
            line.count = line.width = 0;
        }
        add(&line, word);
    }
    style->finish(page, &line, line.width);
}

// ---- The round

static const char text[] =
    "A page is set line by line. Words are added as long as they fit, then the "
    "blanks between them grow until both edges are straight; only the last line stays as short as it is. "
    "Whoever reads such a column sees its edges before its words, and rivers of white where the lines are "
    "narrow and the words are long.";

int32_t run_round(void) {
    static const struct style plain = {48, finish_plain}, quote = {32, finish_quote},
                              heading = {40, finish_heading};
    static const struct style *const styles[] = {&heading, &plain, &quote, &plain};
    struct page page = {0};
    for (int i = 0; i < 40; ++i) {
        set(&page, text + i, i % 4 == 0 ? text + i + 30 : text + sizeof text - 1, styles[i % 4]);
    }
    return page.checksum + page.lines;
}
