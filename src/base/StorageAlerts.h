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

    // Calls `refresh` when the player closes the alert.
    static void showDiskFull(std::int64_t bytesNeeded, std::function<void()> refresh);
    static void showCannotSave();
    static void showCannotStart(const std::string& folder, std::function<void()> answered); // shown if `folder` is not writable
    static void showSaveDamaged();
    static void showSaveLocked();
};

} // namespace hollyfen
