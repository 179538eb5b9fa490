#pragma once

#include <cstdint>
#include <functional>
#include <string>

namespace hollyfen {

// Tells the player about storage problems. Shows alerts of the operating system, because the game's own windows and texts may not
// be loaded yet.
class StorageAlerts {
public:
    StorageAlerts() = delete;

    static void diskFull(std::int64_t bytesNeeded,
                         std::function<void()> refresh); // calls `refresh` when the player closes the alert
    static void cannotSave();
    static void cannotStart(const std::string& folder, std::function<void()> answered); // shown if `folder` is not writable
    static void saveDamaged();
    static void saveLocked();
};

} // namespace hollyfen
