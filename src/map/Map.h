#pragma once

#include "base/Dim.h"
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

// The map on which the player chooses a level. It shows the pictures of the locations, one
// above the other, and a button for each level.
class Map : public rt::Sprite {
public:
    // Location 1 is at the bottom. Location k reaches from y = -760 k to y = -760 (k - 1).
    static constexpr rt::Rect mapSize{0, 0, 1500, 900}; // size of a location's picture in pixels
    static constexpr int calcWidthMap = 1266;           // width of a location's picture in map units
    static constexpr int locationHeight = Dim::SOC_W;   // height of a location's picture in map units
    static constexpr int MIN_DRAGSTATE_FRAMES = 15;     // a touch that lasts this many game steps is a drag, not a tap
    static constexpr bool INSTANTLY = true; // value for the parameter `instant` of several functions: without an animation

    static Map& getInstance();
    static inline bool hasInited = false;
    static int LVLNUM();                      // number of the last level
    static int LOCNUM();                      // number of the last location
    static int locationContaining(int level); // returns the number of the location that contains the level
    // The clock for all endless animations of the map. This clock is paused while a window covers the map.
    static rt::Clock& animationClock();
    // Returns how many stars a score is worth: 1 to 3, or 0 if the score is 0 or if `targets` contains fewer than three scores.
    static int getStar(int score, const std::vector<int>& targets) {
        if (score == 0 || targets.size() < 3) return 0;
        return score >= targets[2] ? 3 : score >= targets[1] ? 2 : 1;
    }

    // -- Map.cpp: creating the map, and showing the player's progress on it

    bool isInited = false;
    // Layers for the parts of the level buttons, from back to front.
    rt::SpritePtr lvlBacks, lvlIcons, lvlShines, lvlNums, lvlStars;

    void init();
    void redrawTextures(); // must be called whenever the player enters the map
    void unloadData();     // must be called whenever the player leaves the map
    void dispose() override;
    rt::DisplayObject* hitTest(rt::Point local) override;
    // Must be called when the player's level has changed. Moves the player's marker to the new level.
    // `instant`: true to move the marker without an animation
    void updateMap(bool instant = false);
    // Updates which levels the player can open. `instant`: true to show new stars without an animation
    void setNewStatusLevels(bool instant = false);
    void updateLevelButton(int level);          // updates the level's button, for example after a win
    MapLevel* getMapLevelByID(int level) const; // returns null and logs an error if the level does not exist
    rt::DisplayObject* returnImageLevels(int level = 2) const;
    void addlvlShineToCurrentLevel(MapLevel* button);
    static void freezeMap(); // pauses the map's animations and disables touches; called when a window covers the map
    static void unfreezeMap();

    // -- Map_scroll.cpp

    // Scrolls until the map is at `position`, but not beyond the map's bounds. A larger y shows higher locations. `instant`: true
    // to jump there without an animation
    void scrollTo(rt::Point position, bool instant = false) { mapGo(position.y, position.x, instant); }
    void mapGo(double y, double x, bool instant = false); // like scrollTo(), but the first parameter is y
    void mapGoToCurrentLevel(bool instant = false);
    void mapGoToCurrentBoss(bool instant = false) { scrollToLevel(7, instant); } // not used at present; always shows level 7
    void startFromMenu() { mapGoToCurrentLevel(INSTANTLY); }
    void updateMapBounds();   // must be called when the size of the screen or the zoom has changed
    void updateMapElements(); // shows the level buttons and friends that are near the screen, and hides all others
    // Must be called when the player has changed the zoom.
    void correctPositionAfterZoom(rt::Point movement);
    void onResize(bool instant = true);

    // -- Map_levels.cpp: opening a level

    // True from the request for a level's data until the level's window has closed.
    static inline bool IS_LEVEL_INFO_SHOWN = false;
    // Requests a level's data. The level's window opens when the server has responded. While the map is locked, this function
    // does nothing, unless `force` is true.
    static void showLevelInfo(const std::string& level, bool force = false);
    // Like showLevelInfo(), but shows the loading screen, and does not check whether the level may be opened now.
    static void startLevelInfo(const std::string& level);
    static void lockMap() { isMapLocked_ = true; }
    static void unlockMap() { isMapLocked_ = false; }
    bool isCoveredByWindow() const; // true if a window is open or queued, or if the loading screen or the spinner is shown
    // Reads the player's number of lives from the save. If the save contains a win that was not reported to the server yet, adds
    // the life that the player gets for this win.
    static void updateLivesFromSave();

    // -- Map_people.cpp: the player's marker and the friends

    static inline bool playerAvaIsMoving = false;
    MapLevel* curLevel = nullptr; // the level at which the player's marker stands, or to which the marker walks

    // Creates the player's marker and the friends' pictures.
    // `opensLevelAfterWalk`: true to open the level's window when the marker has walked to the next level
    void initAvatars(bool opensLevelAfterWalk = true);
    void onFriendsLoaded();
    void buildFriendPictures(); // creates all friends' pictures again, each at the friend's current level
    // Loads the player's picture. `fromStore`: true to use only the picture that is stored on this device.
    void loadMe(bool fromStore = false);
    // Moves the marker to the highest level that the player has unlocked, and scrolls to the level that the player has selected
    // last. `instant`: true to do both without an animation
    void mapOpen(bool instant = false);
    bool isCurrentLevelEnabled() const; // true if the player has reached the level at which the marker stands

protected:
    void onCreated() override { setName("map"); }

private:
    struct ScrollBounds { // smallest and largest position of the map; at `maxY`, the highest reachable location is visible
        double minX = 0, maxX = 0, minY = 0, maxY = 0;
        // In map units. Equals `minY`, because the lower edges of the map and of the screen are then at the same place.
        double screenHeight() const { return minY; }
    };
    struct Drag {
        int touchId;
        int frames = 0; // duration of the touch in game steps, but at most MIN_DRAGSTATE_FRAMES
    };

    void buildLayers();
    void createLevelButtons();
    void initLevelPulseContainer();
    static std::shared_ptr<rt::FrameClip> createShine();
    // Returns true if the level is near the screen. Only these levels have a visible button on the map.
    bool isActive(int level) const { return level >= minActiveLevel_ && level <= maxActiveLevel_; }
    void setFrozen(bool isFrozen);
    void updateTouchable() { setTouchable(!isFrozenByWindow_ && !playerAvaIsMoving); }

    void glideToTarget();
    int locationAtTop() const;
    void updateVisibleLocations();
    void showLocationPictures(int lowestLocation, int highestLocation);
    void showLocation(int location);
    void disposeLocationPictures();
    void initClouds();
    static double reachedHeight();
    // Lets the player scroll up to `distance` map units beyond the location that they have reached.
    void setUpperScrollLimit(double distance) { scrollBounds_.maxY = std::max(reachedHeight() + distance, scrollBounds_.minY); }
    void raiseUpperScrollLimit(); // lets the player scroll slightly further up, until the map shows other locations
    void updateClouds();
    void placeClouds();
    void showLevelButtons(int lowestLocation, int highestLocation);
    void scrollToLevel(int level, bool instant);
    void hideUnreadableNumbers();
    void onTouch(rt::TouchEvent& event);
    void measureTouchDuration() { drag_->frames = std::min(drag_->frames + 1, MIN_DRAGSTATE_FRAMES); }
    void startDrag(int touchId);
    void endDrag();
    bool isDragged() const { return drag_ && drag_->frames >= MIN_DRAGSTATE_FRAMES; }

    void setButtonReactsToTaps(MapLevel& button, bool isListening);
    void onLevelTapped(rt::Event& event);
    void onLevelTouch(rt::TouchEvent& event);
    void showTouchedLevelShine(MapLevel& button);
    void fadeTouchedLevelShine(const MapLevel& button);
    void startCurrentLevel();
    void openPlayersLevel();
    void startLevelWhenWindowsAreClosed();
    void cancelAutomaticLevelOpening() { levelOpeningTimerOwner_.reset(); }

    void createMarkerAndFriendPictures();
    void listenToFriendUpdates();
    void onMarkerTouch(rt::TouchEvent& event);
    void updateFriendPictures();
    void updateJammedFriends();
    void meGo(MapLevel& button, bool instant);
    void walkToCurLevel();
    rt::CallbackOwner& beginWalk();
    void onWalkComplete();
    void endWalk();
    void showPlayersLevel(bool instant) { mapOpen(instant); }
    void updateReachedLevels(bool instant) { setNewStatusLevels(instant); }

    static inline bool isMapLocked_ = false;
    bool isFrozenByWindow_ = false;
    int previousPlayerLevel_ = 0; // the player's level when updateMap() was last called

    rt::SpritePtr mapBG_, mapLvls_, levelPulseContainer_, mapChips_, speechBubbleLayer_;
    std::vector<std::shared_ptr<MapLevel>> levelButtons_; // index 0 is level 1
    std::shared_ptr<MapClouds> clouds_;
    // The beams of light on the button of the player's level and on the button that the player touches.
    std::shared_ptr<rt::FrameClip> currentLevelShine_, touchedLevelShine_;
    bool isShineFadingOut_ = false;

    rt::Point scrollTarget_;
    ScrollBounds scrollBounds_;
    std::optional<int> topVisibleLocation_; // number of the location at the screen's upper edge; empty: no pictures are loaded
    int minActiveLevel_ = 1, maxActiveLevel_ = 0;
    std::optional<Drag> drag_;

    std::shared_ptr<MapMarker> playerMarker_;
    std::vector<std::shared_ptr<Chip3d>> friendPictures_;
    bool hasWalkBegun_ = false;                    // since the player entered the map; stays true when the marker has arrived
    std::optional<rt::CallbackOwner> currentWalk_; // owns the timers and callbacks of the marker's current walk
    bool opensLevelAfterWalk_ = true;
    // Owns the timer that opens the next level when all windows have been closed.
    std::optional<rt::CallbackOwner> levelOpeningTimerOwner_;
};

} // namespace hollyfen
