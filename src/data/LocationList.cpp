#include "data/LocationList.h"

#include "app/Main.h"
#include "base/GameApi.h"
#include "base/log/Log.h"
#include "data/Userlevels.h"
#include "level/dialogs/EpisodeCompletedDialog.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"
#include "toolkit/windows/Dialog.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr int defaultFriendsNeededToUnlock = 3;

// How many friends must help to open a locked location. Key: number of the last level before the location; "0": all other
// locations.
rt::Value friendsNeededToUnlock;
int openingDelaySeconds = 0; // after this many seconds, the next location opens without the help of friends
int secondsUntilOpening = 0; // seconds until the next location opens without the help of friends
rt::TimerId lockTimer = 0;

// The map consists of locations, each with several levels. The next location can be locked, and then opens after a waiting time.
// This function is called every second during this time.
void onLockTimerTick() {
    --secondsUntilOpening;
    if (secondsUntilOpening > 0) return;

    // The waiting time is over. Close all windows, but not during a level. There, the open window may offer more moves, and the
    // player would lose the level without it.
    if (!GameApi::get().isPlaying()) Dialog::hideAll();

    LocationList::stopLockTimer();
    Connection::openLocation(); // sends the command that opens the next location
}

template <class Test>
const LocationList::Location* findLocation(Test test) {
    const auto& locations = LocationList::getInstance().locations();
    const auto found = std::ranges::find_if(locations, test);
    return found == locations.end() ? nullptr : &*found;
}

const LocationList::Location* locationById(int id) {
    return findLocation([id](const LocationList::Location& location) { return location.id == id; });
}

} // namespace

LocationList& LocationList::getInstance() {
    static LocationList list;
    return list;
}

// Called when the game starts. Fills the list of the map's locations. Each location contains several levels. `records` comes from
// the file locations.json.
void LocationList::initList(const rt::Value& records) {
    if (!locations_.empty()) return; // the list is already complete

    // Each record contains the location's id, and its first and last level.
    for (const auto& [key, record] : records.members())
        locations_.push_back({record["id"].integer(), record["from"].integer(), record["to"].integer()});
    std::ranges::sort(locations_, {}, &Location::id);

    // Remove the locations that this version of the game does not contain. The last level of the last location is now the last
    // level of the game.
    std::erase_if(locations_, [](const Location& location) { return location.id > Main::MAX_LOC_AVAILABLE; });
    if (!locations_.empty()) maxLevel = locations_.back().lastLevel;
}

int LocationList::maxLocation() {
    const auto& locations = getInstance().locations_;
    return locations.empty() ? 0 : locations.back().id;
}

int LocationList::firstLevelOfLocation(int id) {
    const Location* const location = locationById(id);
    return location ? location->firstLevel : 0;
}

int LocationList::lastLevelOfLocation(int id) {
    const Location* const location = locationById(id);
    return location ? location->lastLevel : 0;
}

int LocationList::locationEndingAt(int level) const {
    const Location* location = findLocation([level](const Location& each) { return each.lastLevel == level; });
    return location ? location->id : 0;
}

int LocationList::levelOfLocation(int level) const {
    const Location* location =
        findLocation([level](const Location& each) { return each.firstLevel <= level && level <= each.lastLevel; });
    return location ? location->id : 0;
}

int LocationList::numLevelOfLocation(int id) const {
    const Location* const location = locationById(id);
    return location ? location->lastLevel - location->firstLevel + 1 : 0;
}

void LocationList::setUnLocksConfig(const rt::Value& table) { friendsNeededToUnlock = table; }

int LocationList::getUnLocksCount(int lastLevel) {
    if (!friendsNeededToUnlock.exists()) return defaultFriendsNeededToUnlock;
    const rt::Value count = friendsNeededToUnlock[std::string_view(std::to_string(lastLevel))];
    const rt::Value countForOtherLocations = friendsNeededToUnlock["0"];
    return (count.exists() ? count : countForOtherLocations).integer();
}

void LocationList::initFriendsUnlock(const rt::Value& list) {
    unlocksByFriends_ = rt::Value::list(list.items());
    for (const rt::Value& entry : unlocksByFriends_.items()) Log::i("_friends_unlocks", rt::json::write(entry));
}

void LocationList::setOpenLocationTimer(int seconds) {
    stopLockTimer();
    openingDelaySeconds = seconds;
}

void LocationList::checkStartOpenLocationTimer() {
    if (rt::timers().isRunning(lockTimer) || openingDelaySeconds <= 0) return;
    const int level = Main::player.level();
    const bool hasCompletedLocation = getInstance().locationEndingAt(level) && Userlevels::getLevelById(level).exists();
    if (!hasCompletedLocation) return;
    secondsUntilOpening = openingDelaySeconds;
    lockTimer = rt::timers().everyMilliseconds(1000, rt::permanentCallbackOwner(), &onLockTimerTick);
}

// In spite of its name, this function opens nothing. Returns the seconds until the lock timer opens the next location.
int LocationList::openLockTimer() { return rt::timers().isRunning(lockTimer) ? secondsUntilOpening : 0; }

void LocationList::stopLockTimer() {
    rt::timers().cancel(lockTimer);
    openingDelaySeconds = 0;
    secondsUntilOpening = 0;
}

// Called when the player has won a level, before the win is stored. A location is a part of the map with several levels, also
// called an episode. If the player has now won all levels of a location, congratulates them with a window.
void LocationList::checkEpisodeComplete(int level) {
    const bool isLastLevelOfLocation = locationEndingAt(level) != 0;

    // Congratulate the player only once, not when they win an old level again.
    const bool isNewestLevel = level == Main::player.level(); // the highest level that the player can play
    const bool hasScore = Userlevels::getLevelById(level)["score"].integer() > 0;
    const bool isFirstWin = isNewestLevel && !hasScore;

    if (isLastLevelOfLocation && isFirstWin) EpisodeCompletedDialog::getInstance().show();
}

} // namespace hollyfen
