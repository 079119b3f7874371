/*
 * Simulates a queue of customers served by five counters, driven by a heap of timed events. The
 * loop in run_round takes the earliest event and calls its function, which may plan further events
 * through the same heap. Each arrival plans the next one, and each customer called to a counter
 * leads to a departure that frees it again. After 2000 arrivals no more are planned, so the heap
 * runs empty and the loop ends. Fixed seeds make the checksum repeatable.
 */
#include "arena.h"
#include "kernel.h"

struct office;

struct counter {
    int slowness, served;
    bool busy;
};

struct event {
    int time;
    void (*happen)(const struct event *, struct office *);
    struct counter *counter;  // of a departure
};

struct customer {
    int arrived;
    struct customer *behind;
};

enum { COUNTERS = 5 };

struct office {
    struct event **agenda;  // a heap
    int events, room;
    struct customer *first, *last;
    struct counter counters[COUNTERS];
    int customers, waited;
    uint32_t seed;
};

// ---- Events in the order of their times

static void add_event(struct office *office, struct event *event) {
    // Room grows 0, 8, 24, 56. The heap pointer is read after this, as realloc may have moved it.
    if (office->events == office->room) {
        office->room = 2 * office->room + 8;
        office->agenda = realloc(office->agenda, office->room * sizeof *office->agenda);
    }
    struct event **events = office->agenda;
    int place = office->events++;
    while (place > 0 && event->time < events[(place - 1) / 2]->time) {
        events[place] = events[(place - 1) / 2];
        place = (place - 1) / 2;
    }
    events[place] = event;
}

// There must be at least one event. The last one is taken off the end and sinks from the top until
// neither child is earlier.
static struct event *next_event(struct office *office) {
    struct event **events = office->agenda;
    struct event *first = events[0], *last = events[--office->events];
    const int size = office->events;
    int place = 0;
    while (2 * place + 1 < size) {
        int child = 2 * place + 1;
        if (child + 1 < size && events[child + 1]->time < events[child]->time) ++child;
        if (last->time <= events[child]->time) break;
        events[place] = events[child];
        place = child;
    }
    events[place] = last;
    return first;
}

// ---- What happens

static int random_below(struct office *office, int limit) {
    office->seed = office->seed * 1103515245 + 12345;
    // The upper 16 bits of the seed give 0 to limit - 1, so limit must be positive.
    return (office->seed >> 16) % limit;
}

static void plan(struct office *office, int time, void (*happen)(const struct event *, struct office *),
                 struct counter *counter) {
    struct event *event = take(sizeof *event);
    *event = (struct event){time, happen, counter};
    add_event(office, event);
}

static void depart(const struct event *event, struct office *office);

static void call_next(struct office *office, int time) {
    // Lower-numbered counters are filled first, until the line or the free counters run out.
    for (int i = 0; i < COUNTERS && office->first; ++i) {
        struct counter *counter = &office->counters[i];
        if (counter->busy) continue;
        struct customer *customer = office->first;
        // When this empties the line, last still points to the customer who left; arrive therefore
        // tests first and not last.
        office->first = customer->behind;
        office->waited += time - customer->arrived;
        counter->busy = true;
        ++counter->served;
        // Service takes from 1 to slowness units, so 1 to 20 at the first counter.
        plan(office, time + 1 + random_below(office, counter->slowness), depart, counter);
    }
}

static void depart(const struct event *event, struct office *office) {
    event->counter->busy = false;
    call_next(office, event->time);
}

static void arrive(const struct event *event, struct office *office) {
    struct customer *customer = take(sizeof *customer);
    *customer = (struct customer){event->time, NULL};
    if (office->first) {
        office->last->behind = customer;
    } else {
        office->first = customer;
    }
    office->last = customer;
    call_next(office, event->time);
    // The next arrival comes 0 to 11 units later; the 2000th plans none.
    if (++office->customers < 2000) plan(office, event->time + random_below(office, 12), arrive, NULL);
}

int32_t run_round(void) {
    struct office office = {.seed = 1};
    for (int i = 0; i < COUNTERS; ++i) office.counters[i].slowness = 20 + 3 * i;
    plan(&office, 0, arrive, NULL);
    int time = 0;
    while (office.events > 0) {
        const struct event *event = next_event(&office);
        time = event->time;
        event->happen(event, &office);
    }
    uint32_t checksum = 31 * time + office.waited;
    for (int i = 0; i < COUNTERS; ++i) checksum = 31 * checksum + office.counters[i].served;
    free(office.agenda);
    give_all_back();
    return checksum;
}
