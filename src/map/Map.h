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

// The map on which the player chooses a level. It shows the pictures of the locations one above the other, with location 1 at the
// bottom, and a button for each level. Location k reaches from y = -760 k to y = -760 (k - 1). Scrolling changes the position of
// the map itself. The map is built on the first visit and then kept, but it loads pictures only while it is shown, and only those
// near the screen.
class Map : public rt::Sprite {
public:
    static constexpr rt::Rect mapSize{0, 0, 1500, 900}; // size of one location's picture
    static constexpr int calcWidthMap = 1266;           // width of this picture on the map
    static constexpr int MIN_DRAGSTATE_FRAMES = 15;     // a touch that lasts this long is a drag, not a tap

    static Map& getInstance();
    static inline bool hasInited = false;
    static int LVLNUM(); // number of the last level
    static int LOCNUM(); // number of the last location
    // Runs all endless animations of the map. It is paused while the map is frozen.
    static rt::Clock& animationClock();
    // Returns the number of stars for a score: 0 if the score is 0, else 1 to 3.
    static int getStar(int score, const std::vector<int>& targets) {
        if (score == 0 || targets.size() < 3) return 0;
        return score >= targets[2] ? 3 : score >= targets[1] ? 2 : 1;
    }

    // -- Map.cpp: construction and progress

    bool isInited = false;
    // Layers for the parts of the level buttons, from back to front.
    rt::SpritePtr lvlBacks, lvlIcons, lvlShines, lvlNums, lvlStars;

    void init();
    void redrawTextures(); // call whenever the map is entered
    void unloadData();     // call whenever the map is left
    void dispose() override;
    rt::DisplayObject* hitTest(rt::Point local) override;
    void updateMap(bool now = false); // call when the player's level has changed; `now`: the marker jumps instead of walking
    void setNewStatusLevels(bool now = false);
    void updateLevel(int level);                // refreshes the level's button after a game
    MapLevel* getMapLevelByID(int level) const; // null, and an error in the log, if there is no such level
    rt::DisplayObject* returnImageLevels(int level = 2) const;
    void addlvlShineToCurrentLevel(MapLevel* button);
    static void freezeMap(); // pauses the map while a window covers it
    static void unfreezeMap();

    // -- Map_scroll.cpp

    // Scrolls to this position, or as near to it as the bounds allow. `now`: without animation. A larger y shows higher
    // locations.
    void mapGo(double y, double x, bool now = false, bool keepTarget = false);
    void mapGoToCurrentLevel(bool now = false);
    void mapGoToCurrentBoss(bool now = false);
    void startFromMenu() { mapGoToCurrentLevel(true); }
    void updateMapBounds();
    void updateMapElements(); // builds the level buttons and shows the friends near the screen, releases the others
    void onResize(bool now = true);

    // -- Map_levels.cpp: opening a level

    static inline bool IS_LEVEL_INFO_SHOWN = false; // true from the request until the level's window has closed
    // Requests a level's data. The response opens the level's window. `force`: even if the map is locked.
    static void showLevelInfo(const std::string& level, bool force = false);
    // Also requests a level's data, but without any checks, and behind the loading screen.
    static void startLevelInfo(const std::string& level);
    static void lockMap() { locked_ = true; }
    static void unlockMap() { locked_ = false; }
    bool isCovered() const;    // true if a window is open or queued, or if something is loading
    static void creditLives(); // sets the lives from the save, plus one for a win that the server has not confirmed yet

    // -- Map_people.cpp: the player's marker and the friends

    static inline bool playerAvaIsMoving = false;
    MapLevel* curLevel = nullptr; // the level at which the marker stands, or to which it walks

    void initAvatars(bool showAfterWalk = true); // false: the next walk does not open a level
    void onFriendsLoaded();
    void buildChips(); // rebuilds the friends' pictures at their current levels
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
    int seenLevel_ = 0; // the player's level at the last `updateMap`

    rt::SpritePtr mapBG_, mapLvls_, levelPulseContainer_, mapChips_, mapCalls_;
    std::vector<std::shared_ptr<MapLevel>> levels_; // index 0 is level 1
    std::shared_ptr<MapClouds> clouds_;
    std::shared_ptr<rt::FrameClip> currentShine_, touchShine_; // each is moved from button to button
    bool touchShineFades_ = false;

    rt::Point target_;
    Bounds bounds_;
    std::optional<int> visibleLocation_; // location at the screen's upper edge; empty: no pictures are loaded
    int minActiveLevel_ = 1, maxActiveLevel_ = 0;
    std::optional<Drag> drag_;

    std::shared_ptr<MapMarker> marker_;
    std::vector<std::shared_ptr<Chip3d>> chips_;
    MapLevel* walkTarget_ = nullptr;
    std::optional<rt::Owner> walk_; // owns the timers and callbacks of the current walk
    bool opensAfterWalk_ = true;
    std::optional<rt::Owner> opening_; // owns the timer that opens the next level once no window is open
};

} // namespace hollyfen
