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

// Called when the map is created. Creates the player's marker and the friends' pictures.
void Map::createMarkerAndFriendPictures() {
    const bool haveFriendsLoadedBefore = Main::isNeedLoadFriendsOnMap; // when there was no map yet
    if (haveFriendsLoadedBefore)
        onFriendsLoaded();
    else
        initAvatars();
}

// Called when the player enters the map, and when the friends are known. Creates the player's marker and the friends' pictures.
// `opensLevelAfterWalk`: true to open the next level's window when the marker has walked there
void Map::initAvatars(bool opensLevelAfterWalk) {
    Log::add("initAvatars custom ==", opensLevelAfterWalk);

    // The new marker does not walk yet, so the map can be touched.
    playerAvaIsMoving = false;
    updateTouchable();

    opensLevelAfterWalk_ = opensLevelAfterWalk;

    // A marker can no longer be animated after the player has left the map. So create a new marker at the same place. If this is
    // the first marker, updateMap() will move it to the player's level.
    const rt::Point place = playerMarker_ ? playerMarker_->position() : rt::Point();
    if (playerMarker_) playerMarker_->dispose();
    playerMarker_ = mapChips_->add(rt::make<MapMarker>());
    playerMarker_->setPosition(place.x, place.y);
    playerMarker_->on(TOUCH, this, &Map::onMarkerTouch);

    // Show the player's photo on the marker, and create the friends' pictures.
    loadMe();
    buildFriendPictures();
}

// -- the friends

void Map::listenToFriendUpdates() {
    PellSocApi::GLOBAL_DISPATCHER().on(NetworkEvent::FRIENDS_LIST_LOADED, this, &Map::onFriendsLoaded);
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::JAMMED_FRIENDS_UPDATED, this, &Map::updateJammedFriends);
    // If the player logs in on the map, the friends' levels arrive late. Create the friends' pictures again when AUTH_OK arrives.
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::AUTH_OK, this, &Map::buildFriendPictures);
}

// Creates the friends' pictures on the map. Friends who have reached the same level share a chip, which shows up to three
// pictures.
void Map::buildFriendPictures() {
    // Remove the old chips.
    for (const auto& chip : std::exchange(friendPictures_, {})) chip->dispose();

    // Add each friend to the chip at the friend's level. Ignore friends whose level is unknown.
    for (const SocApiUserPtr& user : FriendsManager::instance().appFriends()) {
        const bool isOnMap = user->level >= 1 && user->level <= int(levelButtons_.size());
        if (!isOnMap) continue;

        // Find the chip at this level, or create it.
        auto chip = std::ranges::find(friendPictures_, user->level, &Chip3d::level_number);
        if (chip == friendPictures_.end()) {
            const MapLevel& button = *getMapLevelByID(user->level);
            chip = friendPictures_.insert(chip, mapChips_->add(rt::make<Chip3d>(button, *speechBubbleLayer_)));
        }

        (*chip)->initAva(user);
    }

    // Move the player's marker in front of the friends' pictures.
    if (playerMarker_ && playerMarker_->parent()) mapChips_->add(playerMarker_);

    // Show only the chips near the screen.
    updateFriendPictures();
}

// Called when the player scrolls the map. Shows the friends' pictures near the screen, and hides all others. A chip contains the
// pictures of the friends at one level.
void Map::updateFriendPictures() {
    for (const auto& chip : friendPictures_) {
        const bool isNearScreen = isActive(chip->level_number());
        if (isNearScreen)
            chip->showFriends();
        else
            chip->hideFriends();
    }
}

void Map::updateJammedFriends() {
    for (const auto& chip : friendPictures_) chip->updateJammedFriends();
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

bool Map::isCurrentLevelEnabled() const { return curLevel && curLevel->enabled; }

void Map::loadMe(bool fromStore) {
    if (playerMarker_) playerMarker_->loadMe(fromStore);
}

// Called when a finger touches the player's marker on the map, and again when this finger moves or is lifted. Opens the level at
// which the marker stands.
void Map::onMarkerTouch(rt::TouchEvent& event) {
    if (isMapLocked_ || !curLevel) return; // no level can be opened now

    const bool isOtherFingerOnMap = drag_ && drag_->touchId != event.touch.id;
    if (isOtherFingerOnMap) {
        // The player may want to zoom with both fingers. So wait until this finger is lifted. A zoom cancels the touch.
        if (!event.ended() || event.touch.cancelled) return;
    } else {
        // Open the level as soon as the finger touches the marker.
        if (!event.began()) return;
    }

    SoundManager::playSound(MSound::CLICK);
    showLevelInfo(curLevel->name());
}

// Shows how far the player has got. Called when the player enters the map, and when the player may have reached a new level.
// `instant`: true to move the marker and the map without animations
void Map::mapOpen(bool instant) {
    Log::add("mapOpen now =", instant);
    const int highestLevel = Main::player.level();
    const bool isOnMap = highestLevel <= LVLNUM();
    if (!isOnStage() || !isOnMap) return;

    // Move the player's marker to the highest level that the player has unlocked. Also move the rings around this level's button.
    Log::add("meGo: now +", instant, "id", highestLevel);
    if (MapLevel* const button = getMapLevelByID(highestLevel)) {
        meGo(*button, instant);
        levelPulseContainer_->setPosition(button->x() + button->width() / 2, button->y() + button->height() / 2 + 2);
    } else {
        Log::add("meGo: !currentLevel ");
    }

    // Scroll to the level that the player has selected last.
    Log::add("[Map] currentLevel:", Main::player.currentLevel());
    mapGoToCurrentLevel(instant);
}

// Moves the player's marker to a level. `instant`: true to put the marker there at once, false to let it walk
void Map::meGo(MapLevel& button, bool instant) {
    curLevel = &button;
    if (instant) {
        const rt::Point position = markerPositionAt(button);
        playerMarker_->setPosition(std::round(position.x), std::round(position.y));
        return;
    }

    // Lock the map until the marker has arrived, so that the player cannot open a level.
    hasWalkBegun_ = true;
    lockMap();

    // Let the marker walk after half a second. If the walk is interrupted, endWalk() destroys `thisWalk`, which cancels this
    // timer.
    rt::CallbackOwner& thisWalk = currentWalk_.emplace();
    rt::timers().afterMilliseconds(walkDelay, &thisWalk, [this] { walkToCurLevel(); });
}

// Lets the player's marker walk to `curLevel`, the level that the player has reached.
void Map::walkToCurLevel() {
    // The player can now play this level, so its button must look different.
    curLevel->update();
    Log::add("tweenPlayerAvatar level:" + curLevel->name());

    // Disable touches on the map and rotations of the screen during the walk. If the walk is interrupted, `thisWalk` is
    // destroyed, and the callback below is not called.
    rt::CallbackOwner& thisWalk = beginWalk();

    // Move the marker to the level. When it has arrived, onWalkComplete() usually opens the level.
    const rt::Point position = markerPositionAt(*curLevel);
    rt::clock().removeTweens(playerMarker_.get());
    rt::clock()
        .tween(playerMarker_.get(), walkSeconds)
        .moveTo(std::trunc(position.x), std::trunc(position.y))
        .onComplete(&thisWalk, [this] {
            endWalk(); // enables touches and rotations again
            onWalkComplete();
        });
}

// Called when the player's marker begins to walk to a level. Disables touches on the map and rotations of the screen until
// endWalk() is called. Returns an owner for the walk's callbacks.
rt::CallbackOwner& Map::beginWalk() {
    // Replace the owner of the previous walk. This cancels the callbacks of the previous walk.
    rt::CallbackOwner& thisWalk = currentWalk_.emplace();

    // Disable touches and rotations.
    playerAvaIsMoving = true;
    updateTouchable(); // disables touches because `playerAvaIsMoving` is true
    Dim::autoOrient = false;

    // As a precaution, allow rotations again after ten seconds, even if endWalk() was not called.
    TimeoutUtil::callAfterFrames(&thisWalk, maxRotationLockFrames, [] { Dim::autoOrient = true; });

    return thisWalk;
}

// Called when the player's marker has walked to the next level. Usually, this level then opens automatically.
void Map::onWalkComplete() {
    // Update the level buttons half a second later.
    TimeoutUtil::callAfterFrames(this, buttonUpdateDelayFrames, [this] {
        if (isOnStage()) setNewStatusLevels();
    });

    // A level only opens automatically after a win. At level 1, the player has not won yet.
    const bool hasWonNoLevel = Main::player.level() == 1;
    if (hasWonNoLevel) return;

    // Open the level, unless initAvatars() has disabled this. It is only disabled for one walk, so enable it again for the next
    // walk.
    const bool opensLevel = opensLevelAfterWalk_;
    opensLevelAfterWalk_ = true;
    if (opensLevel) startCurrentLevel();
}

// Called when the marker has arrived at the next level, and also when its walk is interrupted.
void Map::endWalk() {
    currentWalk_.reset();
    rt::clock().removeTweens(playerMarker_.get());
    playerAvaIsMoving = false;
    unlockMap();
    updateTouchable();
    Dim::autoOrient = true;
}

} // namespace hollyfen
