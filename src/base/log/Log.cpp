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

void logRuntimeMessage(rt::log::Level level, const std::string& message) {
    switch (level) {
    case rt::log::Level::Info: return Log::i(message);
    case rt::log::Level::Warning: return Log::w(message);
    case rt::log::Level::Error: return Log::e(message);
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

void Log::write(const char* tag, const std::vector<std::string>& parts) {
    if (parts.empty() || parts[0].empty()) return;
    std::string message = fmt::format("{}", fmt::join(parts, " "));
    const bool hasTag = *tag != '\0';
    const bool isFirstPartTag = !hasTag && rt::utf8::length(parts[0]) == 1; // a single character is a tag too
    if (hasTag)
        message = fmt::format("{}: {}", tag, message);
    else if (isFirstPartTag)
        message.insert(parts[0].size(), 1, ':');

    logger().write(fmt::format("{:.3f} {}", rt::gameMilliseconds() / 1000, message));
    // Write errors to the file immediately, because the game may be about to crash.
    if (message.starts_with("E:")) logger().writeBufferToFile();
    if (writesToTerminal) std::fprintf(stderr, "%s\n", message.c_str());
}

void Log::writeBufferToFile() { logger().writeBufferToFile(); }

rt::Value Log::getLoggerData() { return logger().getData(); }

rt::Value Log::replaceLevels(std::string_view key, const rt::Value& value) {
    return key == "levels" ? rt::Value("[LEVELS_INFO]") : value;
}

namespace {

// Returns a copy of `value` in which a short text replaces the long list of all levels.
rt::Value withoutLevelList(const rt::Value& value) {
    if (value.isList()) {
        rt::Value list = rt::Value::list();
        for (const rt::Value& item : value.items()) list.push(withoutLevelList(item));
        return list;
    }
    if (!value.isRecord()) return value;
    rt::Value record = rt::Value::record();
    for (const auto& [key, member] : value.members()) record.set(key, withoutLevelList(Log::replaceLevels(key, member)));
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
