#pragma once

#include "runtime/anim/FrameClip.h"
#include "runtime/display/Sprite.h"
#include "runtime/display/Touch.h"

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

namespace hollyfen {

class Chip3d;
class MapClouds;
class MapLevel;
class MapMarker;

// The world between the levels: the pictures of the locations one above the other, location 1 at the bottom, with a button for
// each level. Location k reaches from y = -760 k to y = -760 (k - 1); the map's own position is what scrolls. There is one for
// the whole run: it is built on the first visit, and holds pictures only while it is shown and only near the screen.
class Map : public rt::Sprite {
public:
    static constexpr rt::Rect mapSize{0, 0, 1500, 900}; // of one location's picture
    static constexpr int calcWidthMap = 1266;           // as it is drawn
    static constexpr int MIN_DRAGSTATE_FRAMES = 15;     // a finger that stays down so long has not tapped

    static Map& getInstance();
    static inline bool hasInited = false;
    static int LVLNUM(); // the last level
    static int LOCNUM(); // the last location
    // All that loops on the map runs on it; it stands still while the map is frozen.
    static rt::Clock& animationClock();
    // Stars of a score: 0 without one, else 1 to 3.
    static int getStar(int score, const std::vector<int>& targets) {
        if (score == 0 || targets.size() < 3) return 0;
        return score >= targets[2] ? 3 : score >= targets[1] ? 2 : 1;
    }

    // -- Map.cpp: what it consists of

    bool isInited = false;
    // The buttons put their parts here, each kind above all of the kind before.
    rt::SpritePtr lvlBacks, lvlIcons, lvlShines, lvlNums, lvlStars;

    void init();
    void redrawTextures(); // on every entry
    void unloadData();     // on every exit
    void dispose() override;
    rt::DisplayObject* hitTest(rt::Point local) override;
    void updateMap(bool now = false); // after progress; without `now` the marker walks
    void setNewStatusLevels(bool now = false);
    void updateLevel(int level);                // its button, after it was played
    MapLevel* getMapLevelByID(int level) const; // none, with a log line, for one that the map lacks
    rt::DisplayObject* returnImageLevels(int level = 2) const;
    void addlvlShineToCurrentLevel(MapLevel* button);
    static void freezeMap(); // while something covers it
    static void unfreezeMap();

    // -- Map_scroll.cpp

    // Glides to the nearest place within the bounds; with `now` it jumps. A larger y shows higher locations.
    void mapGo(double y, double x, bool now = false, bool keepTarget = false);
    void mapGoToCurrentLevel(bool now = false);
    void mapGoToCurrentBoss(bool now = false);
    void startFromMenu() { mapGoToCurrentLevel(true); }
    void updateMapBounds();
    void updateMapElements(); // builds the buttons and chips near the screen, releases the others
    void onResize(bool now = true);

    // -- Map_levels.cpp: the way into a level

    static inline bool IS_LEVEL_INFO_SHOWN = false;                          // from the request until its window has hidden
    static void showLevelInfo(const std::string& level, bool force = false); // force: also on a locked map
    static void startLevelInfo(const std::string& level);                    // behind the loading screen
    static void lockMap() { locked_ = true; }
    static void unlockMap() { locked_ = false; }
    bool isCovered() const;    // by a window, by one that has been asked for, or while something loads
    static void creditLives(); // as the save counts them, and with that of a win whose report is still to be answered

    // -- Map_people.cpp: the player's marker and the friends

    static inline bool playerAvaIsMoving = false;
    MapLevel* curLevel = nullptr; // where the marker stands or walks to

    void initAvatars(bool showAfterWalk = true); // false: the next walk opens no level
    void onFriendsLoaded();
    void buildChips(); // anew: the game server has told where the friends stand
    void loadMe(bool fromStore = false);
    void mapOpen(bool now = false); // puts the marker on the player's level, or walks it there
    bool isCurrentLevelEnabled(int level = 0) const;

protected:
    void created() override { setName("map"); }

private:
    struct Bounds {
        double left = 0, right = 0, top = 0, bottom = 0;
    };
    struct Drag {
        int finger;
        int frames = 0;
    };

    void buildLayers();
    void buildButtons();
    void initLevelPulseContainer();
    static std::shared_ptr<rt::FrameClip> makeShine();
    bool isActive(int level) const { return level >= minActiveLevel_ && level <= maxActiveLevel_; }
    void setFrozen(bool on);
    void updateTouchable() { setTouchable(!frozen_ && !playerAvaIsMoving); }

    void glide();
    int locationAtTop() const;
    void cull();
    void showLocation(int location);
    void releaseLocations();
    void initClouds();
    void placeClouds(double sight);
    void goToLevel(int level, bool now);
    void checkSizeTextField();
    void onTouch(rt::TouchEvent& event);
    void countDragFrame() { drag_->frames = std::min(drag_->frames + 1, MIN_DRAGSTATE_FRAMES); }
    void endDrag();
    bool isDragged() const { return drag_ && drag_->frames >= MIN_DRAGSTATE_FRAMES; }

    void listenTo(MapLevel& button, bool on);
    void onLevelTriggeredHandler(rt::Event& event);
    void onLevelTouch(rt::TouchEvent& event);
    void showTouchShine(MapLevel& button);
    void fadeTouchShine(const MapLevel& button);
    void startCurrentLevel();
    void awaitLastWindow();

    void onMarkerTouch(rt::TouchEvent& event);
    void updateChips();
    void updateJammedFriends();
    void meGo(MapLevel& button, bool now);
    void tweenPlayerAvatar();
    void onWalkComplete();
    void endWalk();

    static inline bool locked_ = false;
    bool frozen_ = false;
    int seenLevel_ = 0; // the player's, at the last refresh

    rt::SpritePtr mapBG_, mapLvls_, levelPulseContainer_, mapChips_, mapCalls_;
    std::vector<std::shared_ptr<MapLevel>> levels_; // from level 1 on
    std::shared_ptr<MapClouds> clouds_;
    std::shared_ptr<rt::FrameClip> currentShine_, touchShine_; // each goes from button to button
    bool touchShineFades_ = false;

    rt::Point target_;
    Bounds bounds_;
    std::optional<int> visibleLocation_; // at the screen's upper edge; none: no pictures are built
    int minActiveLevel_ = 1, maxActiveLevel_ = 0;
    std::optional<Drag> drag_;

    std::shared_ptr<MapMarker> marker_;
    std::vector<std::shared_ptr<Chip3d>> chips_;
    MapLevel* walkTarget_ = nullptr;
    std::optional<rt::Owner> walk_; // of what waits within one walk
    bool opensAfterWalk_ = true;
    std::optional<rt::Owner> opening_; // of the next level's window, which waits for others to go
};

} // namespace hollyfen
