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

// Scrolls the map, and loads only the pictures that are near the screen.
namespace hollyfen {
namespace {

constexpr double pictureScale = Dim::SOC_W / Map::mapSize.height;
constexpr int sideMargin = (Map::calcWidthMap - Dim::SOC_W) / 2; // width of the strip without levels on each side of a picture
constexpr int firstBoss = 7;                                     // number of the first level with a boss
constexpr double smallestNumber = 11;                            // height in pixels below which a level's number is unreadable

std::string pictureName(int location) { return Root3dAsset::TEXTURE_MAP_ + std::to_string(location); }

// Moves by a sixth of the remaining distance, but by at least one unit, so that the map stops exactly at the target.
double glideStep(double left) {
    if (std::abs(left) < 1) return left;
    return left > 0 ? std::ceil(left / 6) : std::floor(left / 6);
}

} // namespace

// -- scrolling

void Map::mapGo(double y, double x, bool now, bool keepTarget) {
    on(FRAME, this, &Map::glide);
    if (!keepTarget) {
        target_.y = std::max(bounds_.top, std::min(y, bounds_.bottom));
        target_.x = std::max(bounds_.left, std::min(x, bounds_.right));
    }
    if (now) setPosition(target_.x, target_.y);
    if (now || visibleLocation_ != locationAtTop()) cull();
}

void Map::glide() {
    const rt::Point left = target_ - position();
    if (left == rt::Point()) return off(FRAME, this, &Map::glide);
    setPosition(x() + glideStep(left.x), y() + glideStep(left.y));
    if (visibleLocation_ != locationAtTop()) mapGo(y(), x(), false, true);
}

void Map::mapGoToCurrentLevel(bool now) {
    if (Main::player.currentLevel() <= LVLNUM()) goToLevel(Main::player.currentLevel(), now);
}

void Map::mapGoToCurrentBoss(bool now) { goToLevel(firstBoss, now); }

// Scrolls until the button's lower right corner is in the middle of the screen.
void Map::goToLevel(int level, bool now) {
    Log::add("[Map] getLevelPosition :: name:", level);
    const MapLevel* const button = getMapLevelByID(level);
    if (!button) return;
    const rt::Point middle = rt::Point{double(Dim::W_S), double(Dim::H_S)} * (0.5 / Dim::mapScale);
    mapGo(middle.y - button->y() - button->height(),
          middle.x - button->x() - button->width() - (Dim::isPortrait() ? 0 : sideMargin), now);
}

void Map::onTouch(rt::TouchEvent& event) {
    const rt::Touch& touch = event.touch;
    const bool leads = drag_ && drag_->finger == touch.id;
    if (event.ended() && leads) endDrag(); // even if the map is locked, frozen or zoomed by now
    if (Display::isZoom || locked_ || frozen_ || touch.phase == rt::TouchPhase::Hover) return;
    if (!drag_ && !event.ended()) { // a new touch, or the finger that remains after a pinch
        mapGo(y(), x());            // stops a glide
        drag_ = Drag{touch.id};
        on(FRAME, this, &Map::countDragFrame);
    } else if (event.moved() && leads) {
        const rt::Point way = touch.movementIn(*Root3d::instance);
        mapGo(target_.y + way.y, target_.x + way.x);
    }
    marker_->destroyTimer();
    opening_.reset(); // the player is looking around, so do not open the next level
}

void Map::endDrag() {
    drag_.reset();
    off(FRAME, this, &Map::countDragFrame);
}

// -- loading what is near the screen

int Map::locationAtTop() const { return int(std::ceil(y() / Dim::SOC_W)); }

void Map::cull() {
    const int visible = locationAtTop();
    visibleLocation_ = visible;
    placeClouds(MapClouds::sight);
    const int count = int(std::ceil(std::max(Dim::H_S, Dim::W_S) / (Dim::SOC_W * Dim::mapScale))) + 1;
    const int top = std::max(2, visible), bottom = std::max(1, top - count);

    releaseLocations();
    for (int location = visible; location > visible - count && location >= bottom; --location) showLocation(location);
    MapAnimatorHF::removeAnimationExceptLocation(bottom, top);

    const int spare = Dim::HD ? 1 : 0; // with HD pictures, one more location at each end stays loaded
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
    picture->setScaleY((Dim::SOC_W + 1) / mapSize.height); // one unit higher, to cover the seam between two pictures
    picture->setBlend(rt::Blend::None);

    if (const rt::SpritePtr decorations = MapAnimatorHF::returnAnimationToLocation(location)) {
        decorations->setPivot(Dim::SOC_W / 2, 0);
        decorations->setX(mapSize.width * pictureScale / 2);
        holder->add(decorations);
    }
}

// Removes the decorations without disposing them, because MapAnimatorHF owns them.
void Map::releaseLocations() {
    for (const rt::DisplayPtr& child : mapBG_->childList()) {
        auto& holder = static_cast<rt::Sprite&>(*child);
        if (rt::DisplayObject* const decorations = holder.childAt(1)) decorations->removeFromParent();
    }
    mapBG_->removeChildren(true);
}

void Map::updateMapElements() {
    if (!onStage()) return;
    for (const auto& button : levels_) {
        const bool active = isActive(button->numberLevel());
        if (!active) {
            button->clean();
        } else if (!button->updated()) {
            button->update(true);
            if (button->numberLevel() == Main::player.level()) addlvlShineToCurrentLevel(button.get());
        }
        listenTo(*button, active);
    }
    updateChips();
}

// -- bounds and clouds

void Map::initClouds() {
    const double y = clouds_ ? clouds_->y() : 0;
    if (clouds_) clouds_->dispose();
    clouds_ = add(rt::make<MapClouds>());
    clouds_->setY(y);
}

// `sight` is how far the player can scroll above the location that they have reached. If the screen is taller than the whole
// visible part of the map, the clouds move up with the screen's upper edge. Their position always depends on MapClouds::sight and
// not on the parameter, because otherwise they would jump at the first zoom.
void Map::placeClouds(double sight) {
    const double edge = Dim::SOC_W * LocationList::getInstance().levelOfLocation(Main::player.level());
    bounds_.bottom = std::max(edge + sight, bounds_.top);
    if (!clouds_) initClouds();
    clouds_->setY(-std::max(edge + MapClouds::sight, bounds_.top) + MapClouds::sight - MapClouds::rise);
}

void Map::updateMapBounds() {
    bounds_.top = Dim::screen.height / Dim::mapScale;
    bounds_.right = Dim::W_S >= calcWidthMap ? 0 : sideMargin;
    bounds_.left = bounds_.right - calcWidthMap + Dim::W_S / Dim::mapScale;
    placeClouds(MapClouds::farSight);
    if (clouds_->hasStrayed()) clouds_->centre();
    checkSizeTextField();
}

// Hides the levels' numbers if the player has zoomed out so far that they cannot be read.
void Map::checkSizeTextField() {
    const double pixels = MapLevel::numberSize * Dim::mapScale * Dim::W / Dim::W_S;
    lvlNums->setVisible(pixels >= smallestNumber || Dim::mapScale >= MapZoom::first());
}

void Map::onResize(bool now) {
    if (!onStage()) return; // Display::isMap is already true while the previous screen is still shown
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
