#pragma once

#include "app/HollyfenLauncher.h"
#include "runtime/data/Event.h"

#include <deque>
#include <string>

namespace hollyfen {

// Loads the shipped data files, updates the assets, loads the first atlases and then creates the object of class Main.
class HollyfenLauncherMobile : public HollyfenLauncher {
public:
    static bool isLoading() { return isLoading_; }
    // The highest location number and the highest level number that exist in the game.
    static inline int maxMobileLocations = 0, maxMobileLevels = 0;

protected:
    void onCreated() override;
    void startGame() override;
    void loadingFinish() override;

private:
    void loadEmbeddedAssets();
    void startLoading();
    void watchForegroundState();
    void loadAdvertisingId();
    void updateAssets();
    void preloadAssets();
    void repairAssets(const std::string& brokenFile, const std::exception& failure);
    void preloaderFinish();
    void finishStartup();

    static inline bool isLoading_ = false;
    std::deque<std::string> xmlQueue, atlasQueue; // names of the descriptors and atlases that are still to be loaded
    std::string lastBrokenFile_;                  // name of the last file that could not be loaded
    int repairAttempts_ = 0;                      // number of consecutive attempts to repair the file `lastBrokenFile_`
};

} // namespace hollyfen
