#pragma once

namespace hollyfen {

// Tokens of the attribution tracker. Not built yet.
class AttributionTrackerData {
public:
    static constexpr const char* token = "";
    static constexpr const char* environment = "sandbox";
    static constexpr int LOG_LEVEL_ALL = 1;
    static constexpr const char* launch = "";
    static constexpr const char* levelUp = "";
    static constexpr const char* tutorStart = "";
};

} // namespace hollyfen
