#include "map/Map.h"

#include "app/Display.h"
#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "base/log/Log.h"
#include "data/LocationList.h"
#include "level/LevelPictures.h"
#include "map/MainPanel.h"
#include "map/MapAnimatorHF.h"
#include "map/MapClouds.h"
#include "map/MapLevel.h"
#include "map/MapMarker.h"
#include "runtime/layout/Layout.h"
#include "shop/wheel/WheelOfFortuneManager.h"
#include "social/PellSocApi.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {
namespace {

// From this location on, the positions of the level buttons are in the layout's child "levels_mob" instead of "levels".
constexpr int firstLocationWithMobilePositions = 3;
constexpr int pulseRingCount = 3;
constexpr double pulseSeconds = 2.4;
// Updates per second of the rings around the player's level. The rings are blurred, so more updates would make no difference.
constexpr double pulseUpdatesPerSecond = 30;
constexpr double shineFramesPerSecond = 20; // frames per second

std::shared_ptr<Map> instance;

const rt::LayoutChild* findLayoutChild(const rt::Layout* layout, std::string_view name) {
    if (!layout) return nullptr;
    const auto& children = layout->children(0);
    const auto found = std::ranges::find(children, name, &rt::LayoutChild::name);
    return found == children.end() ? nullptr : &*found;
}

// Returns the position of a level's button in the layout of its location. `place`: the level's number in the location, from 1
std::optional<rt::Point> levelPositionIn(const rt::Layout* location, std::string_view group, int place) {
    const rt::LayoutChild* const places = findLayoutChild(location, group);
    const rt::LayoutChild* const spot = findLayoutChild(places ? places->layout.get() : nullptr, "l" + std::to_string(place));
    return spot ? std::optional(rt::Point{spot->x, spot->y}) : std::nullopt;
}

rt::LayoutPtr loadLocationLayout(int location) {
    const std::string name = "Location_" + std::to_string(location);
    if (rt::LayoutPtr layout = rt::layoutExists(name) ? rt::loadLayout(name) : nullptr) return layout;
    Log::e("not_found: " + name);
    return rt::loadLayout("Location_dummy");
}

} // namespace

Map& Map::getInstance() {
    if (!instance || instance->isDisposed()) instance = rt::make<Map>();
    return *instance;
}

int Map::LVLNUM() { return LocationList::maxLevel; }
int Map::LOCNUM() { return LocationList::maxLocation(); }

rt::Clock& Map::animationClock() {
    static rt::Clock clock;
    return clock;
}

// -- construction

void Map::init() {
    Log::add("[Map] init");
    isInited = hasInited = true;
    rt::clock().add(animationClock());
    MapAnimatorHF::init();
    buildLayers();
    initLevelPulseContainer();
    createLevelButtons();
    if (Main::isNeedLoadFriendsOnMap)
        onFriendsLoaded();
    else
        initAvatars();
    scrollTarget_ = position();
    initClouds();
    on(TOUCH, this, &Map::onTouch);
    Log::add("[Map] size:", width(), "x", height());
    PellSocApi::GLOBAL_DISPATCHER().on(NetworkEvent::FRIENDS_LIST_LOADED, this, &Map::onFriendsLoaded);
    onResize();
}

void Map::buildLayers() {
    const auto layer = [](rt::Sprite& parent, const char* name, bool touchable) {
        const auto made = parent.add(rt::make<rt::Sprite>());
        made->setName(name);
        made->setTouchable(touchable);
        return made;
    };
    mapBG_ = layer(*this, "mapBG", false);
    mapLvls_ = layer(*this, "mapLvls", true);
    levelPulseContainer_ = layer(*mapLvls_, "levelPulseContainer", false);
    lvlBacks = layer(*mapLvls_, "lvlBacks", true);
    lvlIcons = layer(*mapLvls_, "lvlIcons", false);
    lvlShines = layer(*mapLvls_, "lvlShines", false);
    lvlNums = layer(*mapLvls_, "lvlNums", false);
    lvlStars = layer(*mapLvls_, "lvlStars", false);
    mapChips_ = layer(*this, "mapChips", true);
    helpCallLayer_ = layer(*this, "mapCalls", true);
}

// If a touch hits no button, returns the map itself, not the picture of a location. Such a picture could be replaced during the
// touch.
rt::DisplayObject* Map::hitTest(rt::Point local) {
    rt::DisplayObject* const hit = Sprite::hitTest(local);
    return hit || !canBeHit() ? hit : this;
}

void Map::createLevelButtons() {
    for (int location = 1; location <= LOCNUM(); ++location) {
        const rt::LayoutPtr layout = loadLocationLayout(location);
        for (int place = 1; place <= LocationList::getInstance().numLevelOfLocation(location); ++place) {
            std::optional<rt::Point> spot;
            if (location >= firstLocationWithMobilePositions) {
                spot = levelPositionIn(layout.get(), "levels_mob", place);
                if (!spot)
                    Log::e(fmt::format("not_found: levels_{}_mob, use default config level {}", place, levelButtons_.size()));
            }
            if (!spot) spot = levelPositionIn(layout.get(), "levels", place);
            if (!spot) Log::e("[Map] the layout of location", location, "has no position for level button", place);

            const rt::Point at = spot.value_or(rt::Point());
            const auto button = levelButtons_.emplace_back(rt::make<MapLevel>(*this, int(levelButtons_.size()) + 1));
            button->setPosition(std::round(at.x), std::round(at.y - Dim::SOC_W * (location - 1)));
            lvlBacks->addAt(button, 0);
        }
    }
}

void Map::initLevelPulseContainer() {
    levelPulseContainer_->removeChildren(true);
    for (int i = 0; i < pulseRingCount; ++i) {
        const auto ring = levelPulseContainer_->add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_MAP, "smoke")));
        ring->setPivot(ring->width() / 2, ring->height() / 2);
        ring->setScale(0.6);
        const auto grow = [&ring = *ring](double share) {
            const double seen =
                std::floor(share * pulseSeconds * pulseUpdatesPerSecond + 0.25) / (pulseSeconds * pulseUpdatesPerSecond);
            ring.setScale(0.6 + seen);
            ring.setAlpha(1 - seen);
        };
        animationClock()
            .tween(ring.get(), pulseSeconds)
            .delay(i * pulseSeconds / pulseRingCount)
            .to([] { return 0.0; }, grow, 1)
            .repeat(0);
    }
}

// -- entering and leaving the map

void Map::redrawTextures() {
    Log::add("[Map] redrawTextures");
    initClouds();
    initLevelPulseContainer();
    marker_->showPicture();
    on(TOUCH, this, &Map::onTouch);
}

void Map::unloadData() {
    topVisibleLocation_.reset();
    disposeLocationPictures();
    MapAnimatorHF::removeAnimationExceptLocation(0, 0); // removes the decorations of all locations
    if (const auto clouds = std::exchange(clouds_, nullptr)) clouds->dispose();
    for (const auto& button : levelButtons_) {
        button->removeFromMap();
        setListeningTo(*button, false);
    }
    maxActiveLevel_ = 0;
    off(TOUCH, this);
    off(FRAME, this);
    drag_.reset();
    if (walkOwner_) endWalk();
    levelOpeningOwner_.reset();
    walkTarget_ = nullptr;
    IS_LEVEL_INFO_SHOWN = false;
    Root3dAsset::unloadMapBitmapFont();
}

void Map::dispose() {
    if (isDisposed()) return;
    // Sprite::dispose() does not find all level buttons, because buttons far from the screen have been removed from the layers.
    for (const auto& button : levelButtons_) button->dispose();
    walkOwner_.reset();
    MapAnimatorHF::removeAnimationExceptLocation(0, 0); // removes the decorations of all locations
    animationClock().removeAll();
    hasInited = IS_LEVEL_INFO_SHOWN = playerAvaIsMoving = locked_ = false;
    Sprite::dispose();
}

// -- progress

void Map::updateMap(bool now) {
    if (!isOnStage()) return; // the map is updated anyway when the player enters it
    const int level = Main::player.level();
    Log::add("[Map] updateMap :: now:", now, "level before:", previousPlayerLevel_, "level:", level);
    placeClouds(MapClouds::scrollLimit);
    if (level == previousPlayerLevel_) {
        Log::add("[Map] updateMap :: FAIL");
        mapOpen(true);
        return setNewStatusLevels(now);
    }
    mapOpen(now);
    setNewStatusLevels(now);
    const LocationList& locations = LocationList::getInstance();
    if (locations.levelOfLocation(previousPlayerLevel_) != locations.levelOfLocation(level)) {
        MapAnimatorHF::deleteAllAnimation();
        updateVisibleLocations(); // creates the deleted decorations again; otherwise, they would be missing until the player
                                  // scrolls
    }
    if (MainPanel::instance) MainPanel::instance->setBtnWheelVisible(WheelOfFortuneManager::canShow());
    previousPlayerLevel_ = level;
}

void Map::setNewStatusLevels(bool now) {
    const int reached = Main::player.level();
    for (const auto& button : levelButtons_) {
        const int level = button->numberLevel();
        button->enabled = reached >= level;
        if (level == reached) addlvlShineToCurrentLevel(button.get());
        if (isActive(level)) button->update(now);
    }
}

void Map::updateLevelButton(int level) {
    MapLevel* const button = getMapLevelByID(level);
    if (!button || !button->hasIcon()) return;
    button->update();
    if (button == curLevel && !walkTarget_) meGo(*button, true); // moves the player's marker above the level's new stars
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
    if (!button->shineHolder) button->update();
    if (button->shineHolder) button->showShine(currentLevelShine_, 0.6);
}

// -- pausing while a window is open

void Map::freezeMap() {
    Log::add("[Map] freezeMap :: map:", hasInited, "isMap:", Display::isMap(), "frozen:", hasInited && instance->frozen_);
    if (hasInited && Display::isMap()) instance->setFrozen(true);
}

void Map::unfreezeMap() {
    Log::add("[Map] unfreezeMap :: map:", hasInited, "isMap:", Display::isMap(), "frozen:", hasInited && instance->frozen_);
    if (hasInited && Display::isMap()) instance->setFrozen(false);
}

// Does not call Sprite::cacheAsTexture(), because drawing a texture as large as the screen would take longer than drawing the
// map.
void Map::setFrozen(bool on) {
    frozen_ = on;
    if (on) {
        rt::clock().remove(animationClock());
        endDrag();
    } else {
        rt::clock().add(animationClock());
    }
    updateTouchable();
}

} // namespace hollyfen
