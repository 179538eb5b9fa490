#pragma once

#include <cstdint>
#include <functional>
#include <string>

namespace hollyfen {

// Tells the player about storage problems. Uses alerts of the system, because the game's texts may not be loaded yet.
class StorageAlerts {
public:
    StorageAlerts() = delete;

    static void diskFull(std::int64_t bytesNeeded, std::function<void()> refresh); // calls `refresh` when the alert is closed
    static void cannotSave();
    static void cannotStart(const std::string& folder, std::function<void()> answered); // `folder` is not writable
    static void saveDamaged();
    static void saveLocked();
};

} // namespace hollyfen
