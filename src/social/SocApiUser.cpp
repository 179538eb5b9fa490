#include "social/SocApiUser.h"

#include "base/GameUtils.h"
#include "runtime/data/Utf8.h"

#include <algorithm>
#include <fmt/format.h>

namespace hollyfen {
namespace {

constexpr const char* unknownYear = "9999";

// Shortens the name and removes its line breaks. Otherwise, a name with thousands of lines would block the game for a minute.
std::string shortSingleLine(const std::string& name) {
    constexpr std::size_t longest = 64;
    std::string line = rt::utf8::substring(name, 0, longest);
    std::ranges::replace_if(
        line, [](char letter) { return letter == '\n' || letter == '\r'; }, ' ');
    return line;
}

} // namespace

void SocApiUser::setName(const std::string& first, const std::string& last) {
    first_name = shortSingleLine(first);
    last_name = shortSingleLine(last);
}

// Returns the year of the user's birth, or "9999" if it is unknown. Each social network writes dates in its own way, for example
// "12/31/1980", "31.12.1980" or "1980.12.31".
std::string SocApiUser::birthYear() const {
    for (const char separator : {'/', '.'}) {
        const std::vector<std::string> parts = GameUtils::split(birthDate, separator);
        if (parts.size() != 3) continue; // the date has another separator, or no year

        // The year is the first or the last part. It is the only part with four digits.
        for (const std::string& year : {parts.front(), parts.back()})
            if (year.size() == 4) return year;
        break;
    }
    return unknownYear;
}

std::string SocApiUser::toString() const {
    return fmt::format("[SocApiUser network_id={} online={} jammed={} last_days_visit={} paying={}]", network_id, online,
                       isStuckOnLevel, last_days_visit, paying);
}

} // namespace hollyfen
