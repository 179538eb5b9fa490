#pragma once

namespace hollyfen {

// Not built yet.
class OrvoStatWrapper {
public:
    static void trackMissionStarted(int) {}
};

} // namespace hollyfen
