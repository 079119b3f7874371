// Makes strings, keeps the one string of each content, and turns strings into text for the machine.

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <mutex>
#include <string_view>
#include <unordered_map>

#include "host/loader.h"
#include "host/threads.h"

namespace host {

namespace {

// Text of class files, and what the outside world gives: four bytes make two characters, a byte that fits
// nowhere is a character of its own.
std::u16string decode(const char *utf8) {
    std::u16string text;
    auto p = reinterpret_cast<const uint8_t *>(utf8);
    while (uint8_t c = *p++) {
        int n = (c & 0xE0) == 0xC0   ? 1
                : (c & 0xF0) == 0xE0 ? 2
                : (c & 0xF8) == 0xF0 ? 3
                                     : 0;  // bytes that follow
        for (int i = 0; i < n; ++i) {
            if ((p[i] & 0xC0) != 0x80) n = 0;
        }
        uint32_t value = n ? c & 0x3F >> n : c;
        for (int i = 0; i < n; ++i) value = value << 6 | (*p++ & 0x3F);
        if (value > 0xFFFF) {
            text += static_cast<char16_t>(0xD7C0 + (value >> 10));
            value = 0xDC00 | (value & 0x3FF);
        }
        text += static_cast<char16_t>(value);
    }
    return text;
}

// As class files hold it: a pair of surrogates stays two characters.
char *encode(const uint16_t *chars, int count, char *buf, int size) {
    char *out = buf, *end = buf + size - 1;
    for (int i = 0; i < count; ++i) {
        uint16_t c = chars[i];
        int n = c && c < 0x80 ? 1 : c < 0x800 ? 2 : 3;
        if (end - out < n) break;
        if (n == 1) {
            *out++ = static_cast<char>(c);
        } else if (n == 2) {
            *out++ = static_cast<char>(0xC0 | c >> 6);
            *out++ = static_cast<char>(0x80 | (c & 0x3F));
        } else {
            *out++ = static_cast<char>(0xE0 | c >> 12);
            *out++ = static_cast<char>(0x80 | (c >> 6 & 0x3F));
            *out++ = static_cast<char>(0x80 | (c & 0x3F));
        }
    }
    *out = 0;
    return buf;
}

}  // namespace

Object *make_string(const char *utf8, ExecEnv *ee) {
    std::u16string text = decode(utf8);
    int count = static_cast<int>(text.size());
    Object *chars = new_array(T_CHAR, count, ee);
    if (!chars) return nullptr;
    memcpy(elements<char16_t>(chars), text.data(), 2 * count);
    Object *string = new_object(class_String, ee);
    if (!string) return nullptr;
    static_cast<StringObject *>(string)->value = chars;
    static_cast<StringObject *>(string)->count = count;
    return string;
}

// The keys are views of the strings' own characters, which never change nor move.
Object *intern_string(Object *object, ExecEnv *) {
    static std::mutex lock;
    static std::unordered_map<std::u16string_view, Object *> strings;
    auto string = static_cast<StringObject *>(object);
    const char16_t *chars = elements<char16_t>(string->value) + string->offset;
    std::lock_guard guard(lock);
    return strings.try_emplace({chars, static_cast<size_t>(string->count)}, object).first->second;
}

std::string string_utf8(Object *object) {
    int count = static_cast<StringObject *>(object)->count;
    std::string text(3 * count + 1, 0);
    string_text(object, text.data(), static_cast<int>(text.size()));
    text.resize(strlen(text.c_str()));
    return text;
}

char *string_text(Object *object, char *buf, int size) {
    auto string = static_cast<StringObject *>(object);
    if (!string) return snprintf(buf, size, "null"), buf;
    return encode(elements<uint16_t>(string->value) + string->offset, string->count, buf, size);
}

char *chars_text(Object *chars, char *buf, int size) {
    if (!chars) return snprintf(buf, size, "null"), buf;
    return encode(elements<uint16_t>(chars), chars->length, buf, size);
}

std::string dotted_name(const ClassClass *cb) {
    std::string name = cb->name;
    std::replace(name.begin(), name.end(), '/', '.');
    return name;
}

char *class_text(const char *class_name, char *buf, int size) {
    int i = 0;
    for (; class_name[i] && i < size - 1; ++i) buf[i] = class_name[i] == '/' ? '.' : class_name[i];
    buf[i] = 0;
    return buf;
}

}  // namespace host
