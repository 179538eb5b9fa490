#include "map/Map.h"

#include "app/Display.h"
#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "base/log/Log.h"
#include "data/LocationList.h"
#include "level/AtlasTextures.h"
#include "map/MapAnimatorHF.h"
#include "map/MapClouds.h"
#include "map/MapLevel.h"
#include "map/MapMarker.h"
#include "map/MapZoom.h"
#include "toolkit/Root3d.h"

#include <algorithm>
#include <cmath>

// This file contains the functions that scroll the map, and load the pictures of the locations in and near the visible part.
namespace hollyfen {
namespace {

constexpr double unitsPerPixel = Map::locationHeight / Map::mapSize.height; // scale of the locations' pictures
// The buttons and decorations are in a column of this width in the middle of the locations' pictures.
constexpr int columnWidth = Dim::SOC_W;
constexpr double minNumberHeight = 11; // height in pixels below which the number on a level button is unreadable

std::string pictureName(int location) { return Root3dAsset::TEXTURE_MAP_ + std::to_string(location); }

// Returns how many locations can be on the screen at the same time.
int maxVisibleLocations() {
    // Use the screen's longer side, so that the result is the same in both orientations.
    const double screenLength = std::max(Dim::H_S, Dim::W_S) / (Map::locationHeight * Dim::mapScale); // in locations
    return int(std::ceil(screenLength)) + 1; // one more, because the locations at both edges may be only partly visible
}

// Returns the x of the left edge of the locations' pictures. Map::onResize() centres these pictures at x = Dim::W_S / 2.
int leftEdgeOfPictures() { return (Dim::W_S - Map::calcWidthMap) / 2; }

// Returns the lower right corner of the screen in map units. The upper left corner is at {0, 0}.
rt::Point lowerRightCornerOfScreen() {
    // `W_S` is rounded down, like the width of the map. Otherwise, a landscape screen could be slightly wider than the map.
    return {Dim::W_S / Dim::mapScale, Dim::screen.height / Dim::mapScale};
}

// Called when the player scrolls. The map consists of locations, one above the other, and location 1 is at the bottom. Unloads
// the locations that are far from the screen, to save memory. `lowest` and `highest`: the locations that the player sees.
void unloadDistantLocations(int lowest, int highest) {
    // Remove distant decorations, but keep those of the next location below the screen: the player can always scroll down to it.
    const int lowestKept = lowest - 1;
    MapAnimatorHF::removeAnimationExceptLocation(lowestKept, highest);

    // Keep the pictures of the same locations. The game uses HD pictures only on newer devices. They have enough memory for one
    // more picture at each end.
    const int extraPictures = Dim::HD ? 1 : 0;
    const int pictureCount = Map::LOCNUM() + 1; // the map has one more picture above the last location
    for (int location = 1; location <= pictureCount; ++location) {
        const bool staysLoaded = location >= lowestKept - extraPictures && location <= highest + extraPictures;
        if (!staysLoaded) Root3dAsset::unloadAsset(pictureName(location));
    }
}

// Returns how far the map moves in this step: a sixth of the remaining distance `left`, but at least one unit.
double glideStep(double left) {
    if (std::abs(left) < 1) return left;
    return left > 0 ? std::ceil(left / 6) : std::floor(left / 6);
}

} // namespace

// -- scrolling

void Map::mapGo(double y, double x, bool instant) {
    scrollTarget_.y = std::max(scrollBounds_.minY, std::min(y, scrollBounds_.maxY));
    scrollTarget_.x = std::max(scrollBounds_.minX, std::min(x, scrollBounds_.maxX));
    on(FRAME, this, &Map::glideToTarget);
    if (instant) setPosition(scrollTarget_.x, scrollTarget_.y);
    if (instant || topVisibleLocation_ != locationAtTop()) updateVisibleLocations();
}

// Called in every frame while the map scrolls. Moves the map a little closer to `scrollTarget_`.
void Map::glideToTarget() {
    // Stop when the map has arrived.
    const rt::Point remainingWay = scrollTarget_ - position();
    if (remainingWay == rt::Point()) {
        off(FRAME, this, &Map::glideToTarget);
        return;
    }

    // Move the map by a sixth of the remaining way, so that it slows down. If less than one unit remains, move it all the way.
    setPosition(x() + glideStep(remainingWay.x), y() + glideStep(remainingWay.y));

    // When another location has reached the top of the screen, load its picture.
    if (topVisibleLocation_ != locationAtTop()) updateVisibleLocations();
}

void Map::mapGoToCurrentLevel(bool instant) {
    if (Main::player.currentLevel() <= LVLNUM()) scrollToLevel(Main::player.currentLevel(), instant);
}

// Scrolls the map until the button of this level is near the middle of the screen. `instant`: true to jump there without an
// animation
void Map::scrollToLevel(int level, bool instant) {
    Log::add("[Map] getLevelPosition :: name:", level);
    const MapLevel* const button = getMapLevelByID(level);
    if (!button) return;

    // The button's position is relative to a column in the middle of the map. In portrait orientation, this column is as wide as
    // the screen. In landscape orientation, there is some space to the left of it.
    const int spaceBesideColumn = Dim::isPortrait() ? 0 : (calcWidthMap - columnWidth) / 2;

    // Scroll until a corner of the button is in the middle of the screen. This is near enough.
    const rt::Point screenMiddle = rt::Point{double(Dim::W_S), double(Dim::H_S)} * (0.5 / Dim::mapScale);
    const rt::Point buttonSize{button->width(), button->height()};
    rt::Point mapPlace = screenMiddle - button->position() - buttonSize;
    mapPlace.x -= spaceBesideColumn;
    scrollTo(mapPlace, instant);
}

// Called when a finger touches the map, moves on the map, or leaves it. Scrolls the map when the player drags it with one finger.
void Map::onTouch(rt::TouchEvent& event) {
    // The player has lifted the finger that drags the map.
    const rt::Touch& touch = event.touch;
    const bool isDraggingFinger = drag_ && drag_->touchId == touch.id;
    if (event.ended() && isDraggingFinger) endDrag();

    // The map cannot be dragged while the player zooms with two fingers (`isZoom`), while the player's marker walks
    // (`isMapLocked_`), or while a window covers the map (`isFrozenByWindow_`). A mouse without a pressed button (`Hover`) does
    // not drag the map either.
    const bool canScroll = !Display::isZoom && !isMapLocked_ && !isFrozenByWindow_;
    if (!canScroll || touch.phase == rt::TouchPhase::Hover) return;

    // Only one finger drags the map. If there is none yet, it is this finger from now on.
    if (!drag_ && !event.ended())
        startDrag(touch.id);
    else if (isDraggingFinger && event.moved())
        scrollTo(scrollTarget_ + touch.movementIn(*Root3d::instance)); // moves the map with the finger

    // Do not disturb the player, who wants to look at the map.
    playerMarker_->postponeHopping();
    cancelAutomaticLevelOpening(); // the window of the next level would otherwise open by itself
}

void Map::startDrag(int touchId) {
    scrollTo(position()); // stops the map if it is still moving
    drag_ = Drag{touchId};
    on(FRAME, this, &Map::measureTouchDuration); // measures the duration of the touch, because a long touch must not open a level
}

void Map::endDrag() {
    drag_.reset();
    off(FRAME, this, &Map::measureTouchDuration);
}

// -- loading the pictures of the locations in and near the visible part of the map

int Map::locationAtTop() const { return int(std::ceil(y() / locationHeight)); }

// Called for example when the player has scrolled to another location. Shows the pictures and the level buttons of the locations
// that are on the screen, and unloads distant locations. Location 1 is at the bottom of the map.
void Map::updateVisibleLocations() {
    // Find out which locations are on the screen, and show their pictures.
    const int highest = locationAtTop();
    const int lowest = std::max(1, highest - maxVisibleLocations() + 1);
    topVisibleLocation_ = highest;
    updateClouds(); // the clouds cover the locations that the player has not reached yet
    showLocationPictures(lowest, highest);

    // Locations 1 and 2 are always loaded together. This way, no buttons need to be created when the player scrolls from one to
    // the other.
    const int lowestLoaded = lowest == 2 ? 1 : lowest;
    const int highestLoaded = highest < 2 ? 2 : highest;

    // Remove everything that is far from the screen, and show the level buttons.
    unloadDistantLocations(lowestLoaded, highestLoaded);
    showLevelButtons(lowestLoaded, highestLoaded);
}

// Shows the level buttons of these locations, and hides all others.
void Map::showLevelButtons(int lowestLocation, int highestLocation) {
    minActiveLevel_ = LocationList::firstLevelOfLocation(lowestLocation);
    const int highestWithLevels = std::min(highestLocation, LOCNUM()); // the picture above the last location has no levels
    maxActiveLevel_ = LocationList::lastLevelOfLocation(highestWithLevels);
    updateMapElements(); // shows the buttons from `minActiveLevel_` to `maxActiveLevel_`
}

void Map::showLocationPictures(int lowestLocation, int highestLocation) {
    disposeLocationPictures();
    for (int location = highestLocation; location >= lowestLocation; --location) showLocation(location);
}

// A location is a part of the map with several levels. Called when the player scrolls to it. Adds its picture and its decorations
// to the map.
void Map::showLocation(int location) {
    // Create a container for the picture and the decorations. Its upper edge is at y = -760 for location 1, which is the lowest
    // one, at y = -1520 for location 2, and so on.
    const auto holder = mapBG_->add(rt::make<rt::Sprite>());
    const std::string name = pictureName(location);
    holder->setName(name);
    holder->setY(-locationHeight * location);

    // Add the picture, and scale it from pixels to map units. Make it one unit higher, to cover the gap to the next picture.
    const auto picture = holder->add(rt::make<rt::Picture>(textureOf(name, name)));
    picture->setScaleX(unitsPerPixel);
    picture->setScaleY((locationHeight + 1) / mapSize.height); // `mapSize` is the size of the picture in pixels
    picture->setBlend(rt::Blend::None);

    // Add the decorations, for example the boss. They are in a column in the middle of the picture.
    if (const rt::SpritePtr decorations = MapAnimatorHF::returnAnimationToLocation(location)) {
        constexpr double pictureWidth = mapSize.width * unitsPerPixel;
        decorations->setPivot(columnWidth / 2, 0); // the middle of the column
        decorations->setX(pictureWidth / 2);
        holder->add(decorations);
    }
}

// Disposes the pictures of all locations, but not the decorations, because MapAnimatorHF owns the decorations.
void Map::disposeLocationPictures() {
    for (const rt::DisplayObjectPtr& child : mapBG_->childList()) {
        auto& holder = static_cast<rt::Sprite&>(*child); // created in showLocation(); child 0 is the picture
        if (rt::DisplayObject* const decorations = holder.childAt(1)) decorations->removeFromParent();
    }
    mapBG_->disposeChildren();
}

// Called for example when the player scrolls. Shows the level buttons and the friends near the screen, and removes all others
// from the map.
void Map::updateMapElements() {
    if (!isOnStage()) return;
    for (const auto& button : levelButtons_) {
        const bool isNearScreen = isActive(button->numberLevel());
        if (!isNearScreen) {
            button->removeFromMap();
        } else if (!button->hasIcon()) {
            // The button is not on the map yet, so add it. A beam of light marks the player's level.
            button->update(/*instant=*/true);
            if (button->numberLevel() == Main::player.level()) addlvlShineToCurrentLevel(button.get());
        }
        setButtonReactsToTaps(*button, isNearScreen); // only buttons near the screen react to taps
    }
    updateFriendPictures(); // shows or hides the friends' pictures
}

// -- bounds and clouds

void Map::initClouds() {
    const double y = clouds_ ? clouds_->y() : 0;
    if (clouds_) clouds_->dispose();
    clouds_ = add(rt::make<MapClouds>());
    clouds_->setY(y);
}

// Returns the distance from the map's lower end to the upper edge of the location that the player has reached.
double Map::reachedHeight() { return locationHeight * locationContaining(Main::player.level()); }

// Places the clouds, and lets the player scroll a little way into them.
void Map::updateClouds() {
    setUpperScrollLimit(MapClouds::scrollLimit);
    placeClouds();
}

// Lets the clouds begin where the location that the player has reached ends.
void Map::placeClouds() {
    if (!clouds_) initClouds();
    const double visibleCloudHeight = MapClouds::scrollLimit; // the player can scroll up until this much of the clouds is visible
    // If the reached part of the map does not fill the screen, the clouds begin higher, at the upper edge of the screen.
    const double heightWithoutClouds = std::max(reachedHeight(), scrollBounds_.screenHeight() - visibleCloudHeight);
    clouds_->setY(-heightWithoutClouds - MapClouds::distanceAboveLocation); // negative, because the map's lower end is at y = 0
}

// Called when the size of the screen or the zoom has changed. Calculates how far the player can scroll. `scrollBounds_` contains
// the smallest and the largest position of the map on the screen. A larger x means that the map is further right, and a larger y
// that it is further down.
void Map::updateMapBounds() {
    const rt::Point screenCorner = lowerRightCornerOfScreen();
    const double screenLeft = 0, screenRight = screenCorner.x, screenBottom = screenCorner.y;
    const int mapLeft = leftEdgeOfPictures(), mapRight = mapLeft + calcWidthMap;
    const int mapBottom = 0; // the map's y is 0 at its lower edge, and negative above it

    // The map must always fill the screen. So it can only move until one of its edges is at the same edge of the screen.
    scrollBounds_.maxX = screenLeft - mapLeft;     // furthest to the right: the left edges meet
    scrollBounds_.minX = screenRight - mapRight;   // furthest to the left: the right edges meet
    scrollBounds_.minY = screenBottom - mapBottom; // furthest up: the lower edges meet
    raiseUpperScrollLimit(); // sets `maxY`: the player can scroll to slightly above the location that they have reached

    // Adapt the clouds and the numbers on the level buttons to the new size.
    placeClouds();
    if (clouds_->needsCentring()) clouds_->centreAndSway(); // necessary if the screen's width has changed
    hideUnreadableNumbers();
}

// Hides the numbers on the level buttons if the player has zoomed out so far that the numbers cannot be read.
void Map::hideUnreadableNumbers() {
    const double heightInPixels = MapLevel::numberFontSize * Dim::mapScale * Dim::pixelWidth / Dim::W_S;
    const bool isZoomedOut = Dim::mapScale < MapZoom::initialZoom();
    lvlNums->setVisible(heightInPixels >= minNumberHeight || !isZoomedOut);
}

// Called when the player enters the map, and when the size of the screen has changed. Adapts the map to the screen, and then
// shows the player's level. `instant`: true to move the player's marker without an animation
void Map::onResize(bool instant) {
    if (!isOnStage()) return; // this function is called again when the player enters the map
    Log::add("onResize MAP");

    // Centre the level buttons, the friends' pictures, the pictures of the locations, and the clouds.
    const auto centreOnScreen = [](rt::Sprite& layer, double width) {
        layer.setPivot(width / 2, 0);
        layer.setX(Dim::W_S / 2.0);
    };
    centreOnScreen(*mapLvls_, columnWidth);
    centreOnScreen(*mapChips_, columnWidth);
    centreOnScreen(*mapBG_, calcWidthMap); // `calcWidthMap` is the width of a location's picture
    if (clouds_) clouds_->centreAndSway();

    // Calculate again how far the player can scroll.
    updateMapBounds();

    // Update the player's marker and the level buttons. This call may also start to scroll the map slowly.
    updateMap(instant);
    // Do not scroll slowly, but jump to the player's level immediately.
    mapGoToCurrentLevel(INSTANTLY);
}

// Moves the map after the player has changed the zoom, but not beyond its bounds.
void Map::correctPositionAfterZoom(rt::Point movement) {
    updateMapBounds(); // the bounds depend on the zoom
    scrollTo(position() + movement, INSTANTLY);
    // scrollTo() may have lowered the upper scroll limit. Raise it again, so that the next touch does not move the map back.
    raiseUpperScrollLimit();
}

void Map::raiseUpperScrollLimit() { setUpperScrollLimit(MapClouds::raisedScrollLimit); }

} // namespace hollyfen
