#include "map/Map.h"

#include "app/Main.h"
#include "base/Dim.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "map/Chip3d.h"
#include "map/MapLevel.h"
#include "map/MapMarker.h"
#include "runtime/anim/Timers.h"
#include "server/Connection.h"
#include "social/FriendsHelper.h"
#include "social/FriendsManager.h"

#include <cmath>

// This file contains the functions for the player's marker, which walks to the next level after a win, and for the friends'
// pictures on the map.
namespace hollyfen {
namespace {

constexpr double untilWalk = 500; // milliseconds
constexpr double walkSeconds = 1;
// Times in units of 1/30 s:
// - `longestWalk`: the screen cannot rotate while the marker walks, but can rotate again after this time at the latest
// - `untilButtonsFollow`: delay from the marker's arrival to the update of the level buttons
constexpr int longestWalk = 300, untilButtonsFollow = 15;

// Returns the marker's position at a level. If the player has won the level, the marker stands higher, above the stars.
rt::Point anchorAt(const MapLevel& button) {
    return {button.x() + button.width() / 2 + 1, button.y() - (button.isCurrent() ? 35 : 65)};
}

} // namespace

void Map::initAvatars(bool showAfterWalk) {
    Log::add("initAvatars custom ==", showAfterWalk);
    playerAvaIsMoving = false;
    updateTouchable();
    opensAfterWalk_ = showAfterWalk;

    const rt::Point place = marker_ ? marker_->position() : rt::Point();
    if (marker_) marker_->dispose();
    marker_ = mapChips_->add(rt::make<MapMarker>());
    marker_->setPosition(place.x, place.y);
    marker_->on(TOUCH, this, &Map::onMarkerTouch);
    loadMe(); // must be called before buildChips(), so that the player's photo is loaded before the friends' photos
    buildChips();
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::JAMMED_FRIENDS_UPDATED, this, &Map::updateJammedFriends);
    // If the player logs in on the map, the friends' levels arrive late. Create the friends' pictures again when AUTH_OK arrives.
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::AUTH_OK, this, &Map::buildChips);
}

// -- the friends

void Map::buildChips() {
    for (const auto& chip : std::exchange(chips_, {})) chip->dispose();
    for (const SocApiUserPtr& user : FriendsManager::instance().appFriends()) {
        if (user->level < 1 || user->level > int(levels_.size())) continue;
        if (const auto chip = std::ranges::find(chips_, user->level, &Chip3d::level_number); chip != chips_.end())
            (*chip)->initAva(user);
        else
            chips_.emplace_back(mapChips_->add(rt::make<Chip3d>(*getMapLevelByID(user->level), *mapCalls_)))->initAva(user);
    }
    if (marker_ && marker_->parent()) mapChips_->add(marker_); // moves the player's marker in front of the friends' pictures
    updateChips();
}

void Map::updateChips() {
    for (const auto& chip : chips_) isActive(chip->level_number()) ? chip->update() : chip->clean();
}

void Map::updateJammedFriends() {
    for (const auto& chip : chips_) chip->updateJammedFriends();
}

void Map::onFriendsLoaded() {
    Log::add("[Map] onFriendsLoaded ");
    FriendsHelper::setLevelDataForAppFriendsBy(Connection::load()["friends_level"]);
    initAvatars(false);
    opening_.reset();
    // initAvatars() has replaced the player's marker, possibly during a walk. Let the new marker complete this walk.
    // `walkTarget_` is also set after a walk has ended, but the new marker then already stands at this level.
    if (walkTarget_) tweenPlayerAvatar();
}

// -- the marker

void Map::loadMe(bool fromStore) {
    if (marker_) marker_->loadMe(fromStore);
}

bool Map::isCurrentLevelEnabled(int) const { return curLevel && curLevel->enabled; }

void Map::onMarkerTouch(rt::TouchEvent& event) {
    // The touch of a second finger may begin a pinch. It counts as a tap only when it has ended without a pinch.
    const bool isSecond = drag_ && drag_->finger != event.touch.id;
    if (locked_ || !curLevel || !(isSecond ? event.ended() && !event.touch.cancelled : event.began())) return;
    SoundManager::playSound(MSound::CLICK);
    showLevelInfo(curLevel->name());
}

void Map::mapOpen(bool now) {
    Log::add("mapOpen now =", now);
    const int level = Main::player.level();
    if (!onStage() || level > LVLNUM()) return;
    Log::add("meGo: now +", now, "id", level);
    if (MapLevel* const button = getMapLevelByID(level)) {
        meGo(*button, now);
        levelPulseContainer_->setPosition(button->x() + button->width() / 2, button->y() + button->height() / 2 + 2);
    } else {
        Log::add("meGo: !currentLevel ");
    }
    Log::add("[Map] currentLevel:", Main::player.currentLevel());
    mapGoToCurrentLevel(now); // scrolls to the level that was just played, where the marker starts its walk
}

void Map::meGo(MapLevel& button, bool now) {
    curLevel = &button;
    if (walkTarget_ || !now) walkTarget_ = &button;
    if (now) {
        const rt::Point anchor = anchorAt(button);
        return marker_->setPosition(std::round(anchor.x), std::round(anchor.y));
    }
    lockMap();
    rt::timers().after(untilWalk, &walk_.emplace(), [this] { tweenPlayerAvatar(); });
}

void Map::tweenPlayerAvatar() {
    walkTarget_->update();
    Log::add("tweenPlayerAvatar level:" + walkTarget_->name());
    playerAvaIsMoving = true;
    updateTouchable();
    Dim::autoOrient = false;
    TimeoutUtil::timeout(&walk_.emplace(), longestWalk, [] { Dim::autoOrient = true; });

    const rt::Point anchor = anchorAt(*walkTarget_);
    rt::clock().removeTweens(marker_.get());
    rt::clock().tween(marker_.get(), walkSeconds).moveTo(std::trunc(anchor.x), std::trunc(anchor.y)).onComplete(&*walk_, [this] {
        onWalkComplete();
    });
}

void Map::onWalkComplete() {
    endWalk();
    TimeoutUtil::timeout(this, untilButtonsFollow, [this] {
        if (onStage()) setNewStatusLevels();
    });
    if (Main::player.level() != 1 && std::exchange(opensAfterWalk_, true)) startCurrentLevel();
}

// Called when the marker has arrived at the next level, and also when its walk is interrupted.
void Map::endWalk() {
    walk_.reset();
    rt::clock().removeTweens(marker_.get());
    playerAvaIsMoving = false;
    unlockMap();
    updateTouchable();
    Dim::autoOrient = true;
}

} // namespace hollyfen
