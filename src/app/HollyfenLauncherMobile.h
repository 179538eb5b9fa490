#pragma once

#include "app/HollyfenLauncher.h"
#include "runtime/data/Event.h"

#include <deque>
#include <string>

namespace hollyfen {

// The launcher of telephones: hands the embedded data to the game, brings the assets up to date, opens the first of them and
// makes the main object. It waits until that says that the menu stands.
class HollyfenLauncherMobile : public HollyfenLauncher {
public:
    static bool isLoading() { return isLoading_; }
    static inline int maxMobileLocations = 0, maxMobileLevels = 0; // the last playable ones

protected:
    void created() override;
    void startGame() override;
    void loadingFinish() override;

private:
    void loadEmbeddedAssets();
    void init();
    void watchLifeCycle();
    void loadAdvertisingId();
    void updateAssets();
    void preloadAssets();
    void repair(const std::exception& failure);
    void preloaderFinish();
    void finish();

    static inline bool isLoading_ = false;
    std::deque<std::string> xmlQueue, atlasQueue; // still to be opened
    std::string broken_;                          // the entry that failed last
    int repairs_ = 0;                             // of it, in a row
};

} // namespace hollyfen
