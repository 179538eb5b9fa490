#include "base/log/Log.h"

#include "base/log/Logger.h"
#include "runtime/anim/Time.h"
#include "runtime/data/Json.h"
#include "runtime/data/Log.h"
#include "runtime/data/Utf8.h"

#include <cstdio>
#include <fmt/ranges.h>
#include <stdexcept>

namespace hollyfen {
namespace {

constexpr std::size_t maxJsonLength = 3000;

void logRuntimeMessage(rt::log::LogLevel level, const std::string& message) {
    switch (level) {
    case rt::log::LogLevel::Info: return Log::i(message);
    case rt::log::LogLevel::Warning: return Log::w(message);
    case rt::log::LogLevel::Error: return Log::e(message);
    }
}

// The logger is never destroyed, because other static objects may still write to the log in their destructors.
Logger& logger() {
    static Logger* instance = nullptr;
    if (!instance) {
        instance = new Logger;
        rt::log::setSink(logRuntimeMessage);
    }
    return *instance;
}

} // namespace

// Adds a line to the game's log. Called by e(), w(), i(), n() and add().
// - tag: "E" for an error, "W" for a warning, "I" for information, "N" for a notice; empty: no tag
// - parts: the words of the line; an empty first part means that there is nothing to log
void Log::writeLogLine(const char* tag, const std::vector<std::string>& parts) {
    if (parts.empty() || parts[0].empty()) return;

    // Join the parts, and put the tag before them. For example, the tag "E" and the parts "Sound not found:" and "cat" become
    // "E: Sound not found: cat".
    std::string message = fmt::format("{}", fmt::join(parts, " "));
    const bool hasTag = *tag != '\0';
    if (hasTag) message = fmt::format("{}: {}", tag, message);

    // add() has no parameter for a tag. But if its first part is a single character, this part becomes the tag. For example,
    // add("E", "text") writes "E: text".
    const bool isFirstPartTag = !hasTag && rt::utf8::length(parts[0]) == 1;
    if (isFirstPartTag) message.insert(parts[0].size(), 1, ':');

    // Each line in the log begins with the seconds since the start of the program.
    logger().write(fmt::format("{:.3f} {}", rt::gameMilliseconds() / 1000, message));

    // The logger collects the lines and writes them to the file later. But write errors immediately, because the game may be
    // about to crash.
    if (message.starts_with("E:")) logger().writeBufferToFile();

    if (writesToTerminal) std::fprintf(stderr, "%s\n", message.c_str());
}

void Log::writeBufferToFile() { logger().writeBufferToFile(); }

rt::Value Log::getLoggerData() { return logger().getData(); }

rt::Value Log::shortenedIfLevelList(std::string_view key, const rt::Value& value) {
    return key == "levels" ? rt::Value("[LEVELS_INFO]") : value;
}

namespace {

// Called before a server's answer is logged. Returns a copy of the answer in which a short text replaces the long list of all
// levels. This list can be anywhere in the answer, so the function calls itself for everything inside `value`.
rt::Value withoutLevelList(const rt::Value& value) {
    if (value.isList()) {
        rt::Value list = rt::Value::list();
        for (const rt::Value& item : value.items()) list.push(withoutLevelList(item));
        return list;
    }
    if (!value.isRecord()) return value; // a number, a text or another simple value

    // shortenedIfLevelList() replaces the member with the name "levels" by the short text. It does not change other members.
    rt::Value record = rt::Value::record();
    for (const auto& [key, member] : value.members()) record.set(key, withoutLevelList(Log::shortenedIfLevelList(key, member)));
    return record;
}

} // namespace

// Returns a server's answer as a short text for the log. `value` is the answer, either as data or as JSON text.
std::string Log::shortenedJson(const rt::Value& value) {
    // If the answer is a text, parse it first.
    rt::Value data = value;
    if (value.isText()) {
        std::string error;
        const auto parsed = rt::json::parse(value.text(), &error);
        if (!parsed) throw std::runtime_error("Not JSON: " + error);
        data = *parsed;
    }

    // Leave out the long list of all levels, and cut off the text after 3000 characters.
    const std::string json = rt::json::write(withoutLevelList(data));
    return rt::utf8::substring(json, 0, maxJsonLength) + " ..."; // the dots are always added, even to a short text
}

std::string Log::text(const rt::Value& value) {
    return value.isList() || value.isRecord() ? rt::json::write(value) : value.text();
}

} // namespace hollyfen
