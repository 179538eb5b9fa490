#pragma once

#include <cstdint>
#include <functional>
#include <string>

namespace hollyfen {

// What the player must know of the device's storage. The system's own alerts, as they may come before the game has its texts.
class StorageAlerts {
public:
    StorageAlerts() = delete;

    static void diskFull(std::int64_t bytesNeeded, std::function<void()> refresh); // after the answer
    static void cannotSave();
    static void cannotStart(const std::string& folder, std::function<void()> answered); // it is closed to him
    static void saveDamaged();
    static void saveLocked();
};

} // namespace hollyfen
