#pragma once

namespace hollyfen {

// Not built yet.
class OrvoStatWrapper {
public:
    static void trackMissionStarted(int) {}
    static void trackMissionFailed(int, int) {} // level, percent of it
};

} // namespace hollyfen
