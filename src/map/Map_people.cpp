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
#include "social/PellSocApi.h"

#include <cmath>

// This file contains the functions for the player's marker, which walks to the next level after a win, and for the friends'
// pictures on the map.
namespace hollyfen {
namespace {

constexpr double walkDelay = 500; // milliseconds
constexpr double walkSeconds = 1;
// Times in units of 1/30 s:
// - `maxRotationLockFrames`: the screen cannot rotate while the marker walks, but can rotate again after this time at the latest
// - `buttonUpdateDelayFrames`: delay from the marker's arrival to the update of the level buttons
constexpr int maxRotationLockFrames = 300, buttonUpdateDelayFrames = 15;

// Returns the marker's position at a level. If the player has won the level, the marker stands higher, above the stars.
rt::Point markerPositionAt(const MapLevel& button) {
    return {button.x() + button.width() / 2 + 1, button.y() - (button.isCurrent() ? 35 : 65)};
}

} // namespace

// Creates the player's marker and the friends' pictures on the map.
void Map::initAvatars(bool opensLevelAfterWalk) {
    Log::add("initAvatars custom ==", opensLevelAfterWalk);
    playerAvaIsMoving = false;
    updateTouchable();
    opensLevelAfterWalk_ = opensLevelAfterWalk;

    // Put a new marker in the place of the old one. A marker cannot be animated again after the player has left the map.
    const rt::Point place = marker_ ? marker_->position() : rt::Point();
    if (marker_) marker_->dispose();
    marker_ = mapChips_->add(rt::make<MapMarker>());
    marker_->setPosition(place.x, place.y);
    marker_->on(TOUCH, this, &Map::onMarkerTouch);

    loadMe();           // loads the player's photo
    buildFriendChips(); // creates the friends' pictures, and loads their photos after the player's photo
}

// -- the friends

void Map::listenToFriendUpdates() {
    PellSocApi::GLOBAL_DISPATCHER().on(NetworkEvent::FRIENDS_LIST_LOADED, this, &Map::onFriendsLoaded);
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::JAMMED_FRIENDS_UPDATED, this, &Map::updateJammedFriends);
    // If the player logs in on the map, the friends' levels arrive late. Create the friends' pictures again when AUTH_OK arrives.
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::AUTH_OK, this, &Map::buildFriendChips);
}

// Creates one Chip3d for each level that any friends have reached. It shows the pictures of these friends.
void Map::buildFriendChips() {
    for (const auto& chip : std::exchange(friendChips_, {})) chip->dispose();
    for (const SocApiUserPtr& user : FriendsManager::instance().appFriends()) {
        const bool isOnMap = user->level >= 1 && user->level <= int(levelButtons_.size());
        if (!isOnMap) continue;
        auto chip = std::ranges::find(friendChips_, user->level, &Chip3d::level_number);
        if (chip == friendChips_.end()) {
            const MapLevel& button = *getMapLevelByID(user->level);
            chip = friendChips_.insert(chip, mapChips_->add(rt::make<Chip3d>(button, *helpCallLayer_)));
        }
        (*chip)->initAva(user);
    }
    if (marker_ && marker_->parent()) mapChips_->add(marker_); // moves the player's marker in front of the friends' pictures
    updateFriendChips();
}

void Map::updateFriendChips() {
    for (const auto& chip : friendChips_) {
        const bool isNearScreen = isActive(chip->level_number());
        if (isNearScreen)
            chip->showFriends();
        else
            chip->hideFriends();
    }
}

void Map::updateJammedFriends() {
    for (const auto& chip : friendChips_) chip->updateJammedFriends();
}

// Called when the player's friends are known. Creates the pictures of the player and the friends again.
void Map::onFriendsLoaded() {
    Log::add("[Map] onFriendsLoaded ");
    FriendsHelper::setLevelDataForAppFriendsBy(Connection::load()["friends_level"]);
    // Do not open a level automatically now, because the player's progress may still be loading after a login.
    cancelAutomaticLevelOpening();
    initAvatars(/*opensLevelAfterWalk=*/false);
    if (hasWalkBegun_) walkToCurLevel(); // the new marker finishes the walk of the old marker
}

// -- the marker

void Map::loadMe(bool fromStore) {
    if (marker_) marker_->loadMe(fromStore);
}

bool Map::isCurrentLevelEnabled() const { return curLevel && curLevel->enabled; }

void Map::onMarkerTouch(rt::TouchEvent& event) {
    // Usually, the marker reacts as soon as a finger touches it. But a second finger may begin a pinch, so its touch only counts
    // when it has ended without a pinch.
    const bool isSecondFinger = drag_ && drag_->touchId != event.touch.id;
    const bool isTapped = isSecondFinger ? event.ended() && !event.touch.cancelled : event.began();
    if (locked_ || !curLevel || !isTapped) return;
    SoundManager::playSound(MSound::CLICK);
    showLevelInfo(curLevel->name());
}

// Shows how far the player has got: moves the player's marker to the highest level that the player has unlocked, and scrolls to
// the level that the player has selected last. `instant`: true to do both without an animation
void Map::mapOpen(bool instant) {
    Log::add("mapOpen now =", instant);
    const int highestLevel = Main::player.level();
    const bool isOnMap = highestLevel <= LVLNUM();
    if (!isOnStage() || !isOnMap) return;
    Log::add("meGo: now +", instant, "id", highestLevel);
    if (MapLevel* const button = getMapLevelByID(highestLevel)) {
        meGo(*button, instant); // moves the marker
        levelPulseContainer_->setPosition(button->x() + button->width() / 2, button->y() + button->height() / 2 + 2);
    } else {
        Log::add("meGo: !currentLevel ");
    }
    Log::add("[Map] currentLevel:", Main::player.currentLevel());
    mapGoToCurrentLevel(instant); // scrolls the map
}

// Moves the player's marker to a level. If `instant` is false, the marker walks there after a short delay, and the map is locked
// until the marker has arrived.
void Map::meGo(MapLevel& button, bool instant) {
    curLevel = &button;
    if (instant) {
        const rt::Point position = markerPositionAt(button);
        marker_->setPosition(std::round(position.x), std::round(position.y));
        return;
    }
    hasWalkBegun_ = true;
    lockMap();
    rt::Owner& thisWalk = walkOwner_.emplace(); // if the walk is interrupted, endWalk() destroys this owner and so its timer
    rt::timers().afterMilliseconds(walkDelay, &thisWalk, [this] { walkToCurLevel(); });
}

// Lets the player's marker walk to `curLevel`, the level that the player has reached.
void Map::walkToCurLevel() {
    curLevel->update(); // the level's button must look different, because the player can now play this level
    Log::add("tweenPlayerAvatar level:" + curLevel->name());
    rt::Owner& thisWalk = beginWalk(); // disables touches on the map and rotations of the screen

    const rt::Point position = markerPositionAt(*curLevel);
    rt::clock().removeTweens(marker_.get());
    rt::clock()
        .tween(marker_.get(), walkSeconds)
        .moveTo(std::trunc(position.x), std::trunc(position.y))
        .onComplete(&thisWalk, [this] {
            endWalk(); // enables touches and rotations again
            onWalkComplete();
        });
}

// Disables touches on the map and rotations of the screen until endWalk() is called. Returns the owner for the walk's callbacks.
rt::Owner& Map::beginWalk() {
    rt::Owner& thisWalk = walkOwner_.emplace(); // replaces the previous walk's owner, so that its callbacks are no longer called
    playerAvaIsMoving = true;
    updateTouchable(); // the map ignores touches while `playerAvaIsMoving` is true
    Dim::autoOrient = false;
    // As a precaution, allow rotations again after ten seconds, even if endWalk() was not called.
    TimeoutUtil::callAfterFrames(&thisWalk, maxRotationLockFrames, [] { Dim::autoOrient = true; });
    return thisWalk;
}

// Called when the marker has walked to the next level. Usually, this level then opens automatically.
void Map::onWalkComplete() {
    // The level buttons change shortly after the marker has arrived, not at the same moment.
    TimeoutUtil::callAfterFrames(this, buttonUpdateDelayFrames, [this] {
        if (isOnStage()) setNewStatusLevels();
    });
    const bool hasWonNoLevel = Main::player.level() == 1;
    if (hasWonNoLevel) return; // a level only opens automatically after a win
    const bool opensLevel = opensLevelAfterWalk_;
    opensLevelAfterWalk_ = true; // initAvatars() sets this member to false for a single walk
    if (opensLevel) startCurrentLevel();
}

// Called when the marker has arrived at the next level, and also when its walk is interrupted.
void Map::endWalk() {
    walkOwner_.reset();
    rt::clock().removeTweens(marker_.get());
    playerAvaIsMoving = false;
    unlockMap();
    updateTouchable();
    Dim::autoOrient = true;
}

} // namespace hollyfen
