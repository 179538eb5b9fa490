#include "social/SocApiUser.h"

#include <fmt/format.h>

namespace hollyfen {
namespace {

std::vector<std::string> split(const std::string& text, char at) {
    std::vector<std::string> parts(1);
    for (const char letter : text) {
        if (letter == at)
            parts.emplace_back();
        else
            parts.back() += letter;
    }
    return parts;
}

} // namespace

std::string SocApiUser::birthYear() const {
    for (const char separator : {'/', '.'}) {
        const std::vector<std::string> parts = split(bdate, separator);
        if (parts.size() != 3) continue;
        for (const std::string& year : {parts.front(), parts.back()})
            if (year.size() == 4) return year;
        break;
    }
    return "9999";
}

std::string SocApiUser::toString() const {
    return fmt::format("[SocApiUser network_id={} online={} jammed={} last_days_visit={} paying={}]", network_id, online, jammed,
                       last_days_visit, paying);
}

} // namespace hollyfen
