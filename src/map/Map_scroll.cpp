#include "map/Map.h"

#include "app/Display.h"
#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "base/log/Log.h"
#include "data/LocationList.h"
#include "level/LevelPictures.h"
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

constexpr double pictureScale = Dim::SOC_W / Map::mapSize.height;
// Width of the strip on the left and right of each location's picture, where there are no levels.
constexpr int sideMargin = (Map::calcWidthMap - Dim::SOC_W) / 2;
constexpr int levelShownAsBoss = 7;
constexpr double minNumberHeight = 11; // height in pixels below which the number on a level button is unreadable

std::string pictureName(int location) { return Root3dAsset::TEXTURE_MAP_ + std::to_string(location); }

// Returns how far the map moves in this step: a sixth of the remaining distance `left`, but at least one unit.
double glideStep(double left) {
    if (std::abs(left) < 1) return left;
    return left > 0 ? std::ceil(left / 6) : std::floor(left / 6);
}

} // namespace

// -- scrolling

void Map::mapGo(double y, double x, bool now, bool keepTarget) {
    on(FRAME, this, &Map::glideToTarget);
    if (!keepTarget) {
        scrollTarget_.y = std::max(scrollBounds_.top, std::min(y, scrollBounds_.bottom));
        scrollTarget_.x = std::max(scrollBounds_.left, std::min(x, scrollBounds_.right));
    }
    if (now) setPosition(scrollTarget_.x, scrollTarget_.y);
    if (now || topVisibleLocation_ != locationAtTop()) updateVisibleLocations();
}

void Map::glideToTarget() {
    const rt::Point left = scrollTarget_ - position();
    if (left == rt::Point()) return off(FRAME, this, &Map::glideToTarget);
    setPosition(x() + glideStep(left.x), y() + glideStep(left.y));
    if (topVisibleLocation_ != locationAtTop()) mapGo(y(), x(), false, true);
}

void Map::mapGoToCurrentLevel(bool now) {
    if (Main::player.currentLevel() <= LVLNUM()) scrollToLevel(Main::player.currentLevel(), now);
}

void Map::mapGoToCurrentBoss(bool now) { scrollToLevel(levelShownAsBoss, now); }

// Scrolls until the lower right corner of the level's button is in the middle of the screen.
void Map::scrollToLevel(int level, bool now) {
    Log::add("[Map] getLevelPosition :: name:", level);
    const MapLevel* const button = getMapLevelByID(level);
    if (!button) return;
    const rt::Point middle = rt::Point{double(Dim::W_S), double(Dim::H_S)} * (0.5 / Dim::mapScale);
    mapGo(middle.y - button->y() - button->height(),
          middle.x - button->x() - button->width() - (Dim::isPortrait() ? 0 : sideMargin), now);
}

void Map::onTouch(rt::TouchEvent& event) {
    const rt::Touch& touch = event.touch;
    const bool leads = drag_ && drag_->touchId == touch.id;
    if (event.ended() && leads) endDrag(); // end the drag even if the map has been locked or frozen during the touch
    if (Display::isZoom || locked_ || frozen_ || touch.phase == rt::TouchPhase::Hover) return;
    if (!drag_ && !event.ended()) { // this finger was just put on the screen, or it is the finger that remains after a pinch
        mapGo(y(), x());            // stops the map if it is still moving
        drag_ = Drag{touch.id};
        on(FRAME, this, &Map::countDragFrame);
    } else if (event.moved() && leads) {
        const rt::Point way = touch.movementIn(*Root3d::instance);
        mapGo(scrollTarget_.y + way.y, scrollTarget_.x + way.x);
    }
    marker_->destroyTimer();
    levelOpeningOwner_.reset(); // the player is looking at the map, so do not open the next level automatically
}

void Map::endDrag() {
    drag_.reset();
    off(FRAME, this, &Map::countDragFrame);
}

// -- loading the pictures of the locations in and near the visible part of the map

int Map::locationAtTop() const { return int(std::ceil(y() / Dim::SOC_W)); }

void Map::updateVisibleLocations() {
    const int visible = locationAtTop();
    topVisibleLocation_ = visible;
    placeClouds(MapClouds::scrollLimit);
    const int count = int(std::ceil(std::max(Dim::H_S, Dim::W_S) / (Dim::SOC_W * Dim::mapScale))) + 1;
    const int top = std::max(2, visible), bottom = std::max(1, top - count);

    disposeLocationPictures();
    for (int location = visible; location > visible - count && location >= bottom; --location) showLocation(location);
    MapAnimatorHF::removeAnimationExceptLocation(bottom, top);

    const int spare = Dim::HD ? 1 : 0; // with HD pictures, one more location above and one more below the screen stay loaded
    for (int location = 1; location <= LOCNUM() + 1; ++location)
        if (location < bottom - spare || location > top + spare) Root3dAsset::unloadAsset(pictureName(location));

    minActiveLevel_ = bottom == 1 ? 1 : LocationList::firstLevelOfLocation(bottom + 1);
    maxActiveLevel_ = LocationList::lastLevelOfLocation(std::min(top, LOCNUM()));
    updateMapElements();
}

void Map::showLocation(int location) {
    const auto holder = mapBG_->add(rt::make<rt::Sprite>());
    const std::string name = pictureName(location);
    holder->setName(name);
    holder->setY(-Dim::SOC_W * location);

    const auto picture = holder->add(rt::make<rt::Picture>(textureOf(name, name)));
    picture->setScaleX(pictureScale);
    // One unit larger than necessary, to cover the gap to the next picture.
    picture->setScaleY((Dim::SOC_W + 1) / mapSize.height);
    picture->setBlend(rt::Blend::None);

    if (const rt::SpritePtr decorations = MapAnimatorHF::returnAnimationToLocation(location)) {
        decorations->setPivot(Dim::SOC_W / 2, 0);
        decorations->setX(mapSize.width * pictureScale / 2);
        holder->add(decorations);
    }
}

// Disposes the pictures of all locations, but not the decorations, because MapAnimatorHF owns the decorations.
void Map::disposeLocationPictures() {
    for (const rt::DisplayPtr& child : mapBG_->childList()) {
        auto& holder = static_cast<rt::Sprite&>(*child);
        if (rt::DisplayObject* const decorations = holder.childAt(1)) decorations->removeFromParent();
    }
    mapBG_->removeChildren(true);
}

void Map::updateMapElements() {
    if (!isOnStage()) return;
    for (const auto& button : levelButtons_) {
        const bool active = isActive(button->numberLevel());
        if (!active) {
            button->removeFromMap();
        } else if (!button->hasIcon()) {
            button->update(true);
            if (button->numberLevel() == Main::player.level()) addlvlShineToCurrentLevel(button.get());
        }
        setListeningTo(*button, active);
    }
    updateFriendChips();
}

// -- bounds and clouds

void Map::initClouds() {
    const double y = clouds_ ? clouds_->y() : 0;
    if (clouds_) clouds_->dispose();
    clouds_ = add(rt::make<MapClouds>());
    clouds_->setY(y);
}

// Places the clouds above the location that the player has reached. The player can scroll at most the distance `sight` beyond
// this location.
void Map::placeClouds(double sight) {
    const double edge = Dim::SOC_W * LocationList::getInstance().levelOfLocation(Main::player.level());
    scrollBounds_.bottom = std::max(edge + sight, scrollBounds_.top);
    if (!clouds_) initClouds();
    // Use the constant MapClouds::scrollLimit, not the parameter `sight`. Otherwise, the clouds would jump when the player
    // zooms.
    clouds_->setY(-std::max(edge + MapClouds::scrollLimit, scrollBounds_.top) + MapClouds::scrollLimit -
                  MapClouds::upperEdgeDistance);
}

void Map::updateMapBounds() {
    scrollBounds_.top = Dim::screen.height / Dim::mapScale;
    scrollBounds_.right = Dim::W_S >= calcWidthMap ? 0 : sideMargin;
    scrollBounds_.left = scrollBounds_.right - calcWidthMap + Dim::W_S / Dim::mapScale;
    placeClouds(MapClouds::scrollLimitAfterResize);
    if (clouds_->needsCentring()) clouds_->centre();
    hideUnreadableNumbers();
}

// Hides the numbers on the level buttons if the player has zoomed out so far that the numbers cannot be read.
void Map::hideUnreadableNumbers() {
    const double pixels = MapLevel::numberFontSize * Dim::mapScale * Dim::pixelWidth / Dim::W_S;
    lvlNums->setVisible(pixels >= minNumberHeight || Dim::mapScale >= MapZoom::initialZoom());
}

void Map::onResize(bool now) {
    if (!isOnStage()) return; // the previous screen is still shown, although Display::isMap() is already true
    Log::add("onResize MAP");
    const auto centre = [](rt::Sprite& layer, double width) {
        layer.setPivot(width / 2, 0);
        layer.setX(Dim::W_S / 2.0);
    };
    centre(*mapLvls_, Dim::SOC_W);
    centre(*mapChips_, Dim::SOC_W);
    centre(*mapBG_, calcWidthMap);
    if (clouds_) clouds_->centre();
    updateMapBounds();
    updateMap(now);
    mapGoToCurrentLevel(true);
}

} // namespace hollyfen
