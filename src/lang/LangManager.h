#pragma once

#include <string>

namespace hollyfen {

// Not built yet.
class LangManager {
public:
    static std::string getDays(int) { return "{duration_days}"; }
    static std::string getHour(int) { return "{duration_hours}"; }
    static std::string getMinutes(int) { return "{duration_minute_rod}"; }
};

} // namespace hollyfen
