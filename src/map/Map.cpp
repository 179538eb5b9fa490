#include "map/Map.h"

#include "app/Display.h"
#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "base/log/Log.h"
#include "data/LocationList.h"
#include "level/AtlasTextures.h"
#include "map/MainPanel.h"
#include "map/MapAnimatorHF.h"
#include "map/MapClouds.h"
#include "map/MapLevel.h"
#include "map/MapMarker.h"
#include "runtime/layout/Layout.h"
#include "shop/wheel/WheelOfFortuneManager.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {
namespace {

// From this location on, the positions of the level buttons are in the layout's child "levels_mob" instead of "levels".
constexpr int firstLocationWithMobileLayout = 3;
constexpr int pulseRingCount = 3;
constexpr double pulseSeconds = 2.4;
// Updates per second of the rings around the player's level. The rings are blurred, so more updates would make no difference.
constexpr double pulseUpdatesPerSecond = 30;
constexpr double smallestRingScale = 0.6;
constexpr double shineFramesPerSecond = 20;
constexpr double currentLevelShineSeconds = 0.6; // duration of the fade-in
// Log line of updateMap() if the player's level is unchanged. This is not an error.
constexpr const char* noNewLevelMessage = "[Map] updateMap :: FAIL";

std::shared_ptr<Map> instance;

const rt::LayoutChild* findLayoutChild(const rt::Layout* layout, std::string_view name) {
    if (!layout) return nullptr;
    const auto& children = layout->children(/*frame=*/0);
    const auto found = std::ranges::find(children, name, &rt::LayoutChild::name);
    return found == children.end() ? nullptr : &*found;
}

// Looks for the button's position in the layout's child `group`, which contains the positions of all buttons.
std::optional<rt::Point> buttonPositionIn(const rt::Layout* location, std::string_view group, int place) {
    const rt::LayoutChild* const positions = findLayoutChild(location, group);
    if (!positions) return std::nullopt;
    const rt::LayoutChild* const position = findLayoutChild(positions->layout.get(), "l" + std::to_string(place));
    if (!position) return std::nullopt;
    return rt::Point{position->x, position->y};
}

rt::LayoutPtr loadLocationLayout(int location) {
    const std::string name = "Location_" + std::to_string(location);
    const rt::LayoutPtr layout = rt::layoutExists(name) ? rt::loadLayout(name) : nullptr;
    if (layout) return layout;
    Log::e("not_found: " + name);
    return rt::loadLayout("Location_dummy");
}

// Returns the position of a level's button in its location. The map consists of several locations, and each location contains
// several levels. `place`: the level's number in the location, from 1. `level`: the level's number on the whole map
rt::Point buttonPosition(const rt::Layout* layout, int location, int place, int level) {
    // The layouts of the newer locations have special button positions for mobile devices.
    if (location >= firstLocationWithMobileLayout) {
        if (const auto position = buttonPositionIn(layout, "levels_mob", place)) return *position;
        Log::e(fmt::format("not_found: levels_{}_mob, use default config level {}", place, level - 1));
    }

    // Use the general positions if there is no special position.
    if (const auto position = buttonPositionIn(layout, "levels", place)) return *position;

    Log::e("[Map] the layout of location", location, "has no position for level button", place);
    return {};
}

void removeAllDecorations() {
    constexpr int none = 0; // the locations are numbered from 1
    MapAnimatorHF::removeAnimationExceptLocation(none, none);
}

// Draws one step of the ring's animation. While `progress` grows from 0 to 1, the ring grows and fades out.
void showPulse(rt::Picture& ring, double progress) {
    // Round the progress down, so that the ring changes only `pulseUpdatesPerSecond` times per second.
    constexpr double updateCount = pulseSeconds * pulseUpdatesPerSecond;
    constexpr double tolerance = 0.25; // without this, a rounding error could delay an update
    const double roundedProgress = std::floor(progress * updateCount + tolerance) / updateCount;
    ring.setScale(smallestRingScale + roundedProgress);
    ring.setAlpha(1 - roundedProgress);
}

} // namespace

Map& Map::getInstance() {
    if (!instance || instance->isDisposed()) instance = rt::make<Map>();
    return *instance;
}

int Map::LVLNUM() { return LocationList::maxLevel; }
int Map::LOCNUM() { return LocationList::maxLocation(); }
int Map::locationContaining(int level) { return LocationList::getInstance().levelOfLocation(level); }

rt::Clock& Map::animationClock() {
    static rt::Clock clock;
    return clock;
}

// -- construction

// Called when the player enters the map for the first time. Creates everything on the map.
void Map::init() {
    Log::add("[Map] init");
    isInited = true;
    hasInited = true; // a static flag, which other code can check without creating a map

    // Start the clock for the map's animations, and remove the decorations of an earlier map.
    rt::clock().add(animationClock());
    MapAnimatorHF::init();

    // Create what the player sees on the map. The layers come first, because everything else is added to them.
    buildLayers();
    initLevelPulseContainer(); // the rings around the button of the player's level
    createLevelButtons();

    createMarkerAndFriendPictures();
    initClouds(); // the clouds cover the locations that the player has not reached yet

    // Let the player scroll the map.
    scrollTarget_ = position(); // the map does not move yet
    on(TOUCH, this, &Map::onTouch);
    Log::add("[Map] size:", width(), "x", height());

    // Update the pictures of the friends whenever their data changes.
    listenToFriendUpdates();

    // Fit the map to the screen, and show the player's progress.
    onResize();
}

// Creates the layers of the map. All buttons and pictures are added to these layers later.
void Map::buildLayers() {
    const auto addLayer = [](rt::Sprite& parent, const char* name) {
        const auto layer = parent.add(rt::make<rt::Sprite>());
        layer->setName(name);
        return layer;
    };

    // Add the layers from back to front.
    mapBG_ = addLayer(*this, "mapBG");                                 // the pictures of the locations
    mapLvls_ = addLayer(*this, "mapLvls");                             // the level buttons; contains the next six layers
    levelPulseContainer_ = addLayer(*mapLvls_, "levelPulseContainer"); // the rings around the button of the player's level
    lvlBacks = addLayer(*mapLvls_, "lvlBacks");
    lvlIcons = addLayer(*mapLvls_, "lvlIcons");
    lvlShines = addLayer(*mapLvls_, "lvlShines");
    lvlNums = addLayer(*mapLvls_, "lvlNums");
    lvlStars = addLayer(*mapLvls_, "lvlStars");
    mapChips_ = addLayer(*this, "mapChips");          // the pictures of the player and the friends
    speechBubbleLayer_ = addLayer(*this, "mapCalls"); // the speech bubbles in which friends ask for help

    // These layers ignore touches. So they do not cover the level buttons, which are in `lvlBacks`.
    for (const auto& layer : {mapBG_, levelPulseContainer_, lvlIcons, lvlShines, lvlNums, lvlStars}) layer->setTouchable(false);
}

// If a touch hits no button, returns the map itself, not the picture of a location. Such a picture could be replaced during the
// touch.
rt::DisplayObject* Map::hitTest(rt::Point local) {
    if (rt::DisplayObject* const hit = Sprite::hitTest(local)) return hit;
    return canBeHit() ? this : nullptr;
}

// Creates a button for each level. The map consists of locations, one above the other, and each location contains several levels.
void Map::createLevelButtons() {
    for (int location = 1; location <= LOCNUM(); ++location) {
        const rt::LayoutPtr layout = loadLocationLayout(location);
        for (int place = 1; place <= LocationList::getInstance().numLevelOfLocation(location); ++place) {
            // The levels are numbered from 1, through all locations.
            const int level = int(levelButtons_.size()) + 1;

            // Create the button, and place it on the map. Each location is `locationHeight` units above the previous location.
            const rt::Point inLocation = buttonPosition(layout.get(), location, place, level);
            const auto button = levelButtons_.emplace_back(rt::make<MapLevel>(*this, level));
            button->setPosition(std::round(inLocation.x), std::round(inLocation.y - locationHeight * (location - 1)));
            lvlBacks->addAt(button, 0);
        }
    }
}

// Creates the rings around the button of the player's current level. They grow and fade out again and again. Called each time the
// player enters the map.
void Map::initLevelPulseContainer() {
    levelPulseContainer_->disposeChildren(); // removes the old rings
    for (int i = 0; i < pulseRingCount; ++i) {
        const auto ring = levelPulseContainer_->add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_MAP, "smoke")));
        ring->setPivot(ring->width() / 2, ring->height() / 2); // the ring grows from its centre
        ring->setScale(smallestRingScale);

        // Animate the ring. Its progress goes from 0 to 1, and showPulse() calculates the ring's size and opacity from it.
        const auto startProgress = [] { return 0.0; };
        const auto setProgress = [&ring = *ring](double progress) { showPulse(ring, progress); };
        animationClock()
            .tween(ring.get(), pulseSeconds)
            .delay(i * pulseSeconds / pulseRingCount) // the rings appear one after the other
            .to(startProgress, setProgress, 1)
            .repeatForever();
    }
}

// -- entering and leaving the map

void Map::redrawTextures() {
    Log::add("[Map] redrawTextures");
    initClouds();
    initLevelPulseContainer();
    playerMarker_->showPicture();
    on(TOUCH, this, &Map::onTouch);
}

// Called when the player leaves the map. Removes the pictures from memory, and stops everything that is still running. The map
// itself is used again when the player comes back.
void Map::unloadData() {
    // Remove the pictures of the locations, the decorations and the clouds.
    topVisibleLocation_.reset();
    disposeLocationPictures();
    removeAllDecorations();
    if (const auto clouds = std::exchange(clouds_, nullptr)) clouds->dispose();

    // Take the level buttons off the map, but keep the button objects.
    for (const auto& button : levelButtons_) {
        button->removeFromMap();
        setButtonReactsToTaps(*button, false);
    }
    maxActiveLevel_ = 0; // no level is near the screen now

    // Stop scrolling.
    off(TOUCH, this);
    off(FRAME, this); // ends the movement of the map
    drag_.reset();

    // Stop the player's marker if it is walking to the next level. This level must not open automatically any more.
    if (currentWalk_) endWalk();
    cancelAutomaticLevelOpening();
    hasWalkBegun_ = false;

    // No level's window is open now.
    IS_LEVEL_INFO_SHOWN = false;

    // Unload the fonts for the numbers on the level buttons.
    Root3dAsset::unloadMapBitmapFont();
}

// Destroys the map, with all its buttons and animations.
void Map::dispose() {
    if (isDisposed()) return;
    // Destroy the level buttons. Sprite::dispose() below only destroys the buttons near the screen, because all others have been
    // removed from the map's layers.
    for (const auto& button : levelButtons_) button->dispose();

    // Stop everything that moves: the player's marker, the decorations and the endless animations.
    currentWalk_.reset(); // also cancels the callbacks of the marker's walk
    removeAllDecorations();
    animationClock().removeAll();

    // Reset the flags, because they are static and also concern the next map.
    hasInited = IS_LEVEL_INFO_SHOWN = playerAvaIsMoving = isMapLocked_ = false;
    Sprite::dispose();
}

// -- progress

// Called when the player may have reached a new level, for example after a win. Shows the player's progress on the map.
// `instant`: true to update the map without animations
void Map::updateMap(bool instant) {
    if (!isOnStage()) return; // the map is updated anyway when the player enters it

    const int level = Main::player.level();
    Log::add("[Map] updateMap :: now:", instant, "level before:", previousPlayerLevel_, "level:", level);

    // Move the clouds up to the end of the location that the player has reached.
    updateClouds();

    // Move the player's marker to the player's level. It only walks there if the level is new.
    const bool hasReachedNewLevel = level != previousPlayerLevel_;
    if (!hasReachedNewLevel) Log::add(noNewLevelMessage);
    showPlayersLevel(/*instant=*/instant || !hasReachedNewLevel);

    // Update which levels the player can open.
    updateReachedLevels(instant);

    if (!hasReachedNewLevel) return; // the rest is only necessary for a new level

    // In a new location, create all decorations again. The boss is one of them, and moves to this location.
    const bool hasReachedNewLocation = locationContaining(level) != locationContaining(previousPlayerLevel_);
    if (hasReachedNewLocation) {
        MapAnimatorHF::deleteAllAnimation(); // deletes the old decorations
        updateVisibleLocations();            // creates the new ones
    }

    // Show the button for the wheel of fortune if the player has unlocked it.
    if (MainPanel::instance) MainPanel::instance->setBtnWheelVisible(WheelOfFortuneManager::canShow());

    previousPlayerLevel_ = level; // for the next call
}

// Called when the player may have reached a new level. Updates which level buttons on the map the player can press. `instant`:
// true to show new stars without an animation
void Map::setNewStatusLevels(bool instant) {
    const int reached = Main::player.level(); // the level that the player must win next
    for (const auto& button : levelButtons_) {
        const int level = button->numberLevel();
        button->enabled = reached >= level;
        // Show a beam of light on the player's current level.
        if (level == reached) addlvlShineToCurrentLevel(button.get());
        // Redraw the buttons near the screen. The other buttons are redrawn when the player scrolls to them.
        if (isActive(level)) button->update(instant);
    }
}

void Map::updateLevelButton(int level) {
    MapLevel* const button = getMapLevelByID(level);
    const bool isNearScreen = button && button->hasIcon();
    if (!isNearScreen) return; // the button is updated when the player scrolls to it
    button->update();
    // Move the player's marker above the level's new stars, unless the marker has walked to this level or is still walking.
    if (button == curLevel && !hasWalkBegun_) meGo(*button, INSTANTLY);
}

MapLevel* Map::getMapLevelByID(int level) const {
    if (level >= 1 && level <= int(levelButtons_.size())) return levelButtons_[std::size_t(level - 1)].get();
    Log::e("[Map] getMapLevelByID :: ERROR: id:", level);
    return nullptr;
}

rt::DisplayObject* Map::returnImageLevels(int level) const { return getMapLevelByID(level); }

std::shared_ptr<rt::FrameClip> Map::createShine() {
    return rt::make<rt::FrameClip>(framesOf(Root3dAsset::ATLAS_MAP, "location_shine"), shineFramesPerSecond);
}

void Map::addlvlShineToCurrentLevel(MapLevel* button) {
    if (!button) return;
    if (!currentLevelShine_) currentLevelShine_ = createShine();
    if (!button->shineContainer) button->update(); // creates the `shineContainer` if the player has reached this level
    if (button->shineContainer) button->showShine(currentLevelShine_, currentLevelShineSeconds);
}

// -- pausing while a window is open

void Map::freezeMap() {
    Log::add("[Map] freezeMap :: map:", hasInited, "isMap:", Display::isMap(),
             "frozen:", hasInited && instance->isFrozenByWindow_);
    if (hasInited && Display::isMap()) instance->setFrozen(true);
}

void Map::unfreezeMap() {
    Log::add("[Map] unfreezeMap :: map:", hasInited, "isMap:", Display::isMap(),
             "frozen:", hasInited && instance->isFrozenByWindow_);
    if (hasInited && Display::isMap()) instance->setFrozen(false);
}

// Called with `isFrozen` = true when a window covers the map, and with false when the window has closed. A frozen map shows no
// animations and ignores touches.
void Map::setFrozen(bool isFrozen) {
    isFrozenByWindow_ = isFrozen;
    if (isFrozen) {
        rt::clock().remove(animationClock()); // pauses all animations of the map
        endDrag();                            // the player's finger does not scroll the map any more
    } else {
        rt::clock().add(animationClock()); // continues the animations
    }
    updateTouchable(); // disables touches if `isFrozenByWindow_` is true
}

} // namespace hollyfen
