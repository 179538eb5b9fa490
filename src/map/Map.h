#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

#include <string>
#include <vector>

namespace hollyfen {

// The map of all locations and levels. Not built yet: the picture of the player's location stands in its place. The menu's "Play"
// passes it by and starts the player's level, and after a level it leads back to the menu once no window is up.
class Map : public rt::Sprite {
public:
    static constexpr bool isBuilt = false;
    static constexpr rt::Rect mapSize{0, 0, 1500, 900}; // of one location's picture
    static inline bool hasInited = false;
    static inline bool IS_LEVEL_INFO_SHOWN = false;
    static Map& getInstance() {
        static std::shared_ptr<Map> map;
        if (!map || map->disposed()) map = rt::make<Map>();
        return *map;
    }
    // Stars of a score: 0 without one, else 1 to 3.
    static int getStar(int score, const std::vector<int>& targets) {
        if (score == 0 || targets.size() < 3) return 0;
        return score > targets[2] ? 3 : score > targets[1] ? 2 : 1;
    }

    bool isInited = false;
    bool playerAvaIsMoving = false;
    void init() { isInited = hasInited = true; }
    void initAvatars() {}
    void onResize(bool = true); // true: at once
    void redrawTextures();
    void unloadData();
    void loadMe(bool) {} // true: the player's picture from the store
    void onFriendsLoaded() {}
    void updateMap() {}
    void updateMapElements() {}
    void updateVipSticker() {}
    void updateLevel(int) {} // its button, after progress
    void startFromMenu() { returns_ = false; }
    void mapGo(double, double, bool, bool = false) {} // y first
    void updateMapBounds() { onResize(); }
    static void lockMap() {}
    static void unlockMap() {}
    static void freezeMap() {}
    static void unfreezeMap() {}
    static void creditLives(); // those that came back meanwhile: the save counts them while there is no HUD that does
    static void showLevelInfo(const std::string& level, bool = false); // costs a life
    static void startLevelInfo(const std::string& level);
    bool isCurrentLevelEnabled(int = 0) const { return false; }

private:
    void returnToMenu();

    rt::PicturePtr location_;
    bool returns_ = false;
    int quietFrames_ = 0; // without any window
};

} // namespace hollyfen
