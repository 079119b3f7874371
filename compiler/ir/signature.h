// What a method's signature says of its parameters.
#pragma once

#include "trace/assert.h"

// for (char type : parameters(signature)): the first character of each, without the receiver.
struct parameters {
    explicit parameters(const char *signature) : first(signature + 1) {
        jit_assert(signature && *signature == '(');
    }
    struct iterator {
        const char *at;
        char operator*() const { return *at; }
        iterator &operator++() {
            while (*at == '[') ++at;
            if (*at == 'L')
                while (*at != ';') jit_assert(*at++);
            jit_assert(*at++);  // a class file may hold anything
            return *this;
        }
        bool operator!=(const iterator &) const { return *at != ')'; }
    };
    iterator begin() const { return {first}; }
    iterator end() const { return {nullptr}; }
    const char *first;
};

constexpr bool is_wide_type(char type) { return type == 'J' || type == 'D'; }
constexpr bool is_fp_type(char type) { return type == 'F' || type == 'D'; }
