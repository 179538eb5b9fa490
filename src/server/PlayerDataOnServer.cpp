#include "server/PlayerDataOnServer.h"

#include "base/Timestamp.h"
#include "data/User.h"
#include "server/PlayerSave.h"
#include "server/SaveMerge.h"
#include "server/ServerDataComparison.h"

#include <algorithm>
#include <limits>
#include <string_view>

namespace hollyfen {
namespace {

constexpr std::string_view knownServerDataKey = "known_to_server";
constexpr int maxVersions = 16;

// Called to find out whether the save must be sent to the server. `version` is a copy of the player's data on the server. Returns
// true if `save` contains the same data.
bool hasSameData(const rt::Value& version, const rt::Value& save) {
    // The player's lives refill with time. `save` already contains the refilled lives, so add them here too, in a copy.
    rt::Value knownUser = version["user"].copy();
    PlayerSave::refillLives(knownUser);

    // Compare the numbers that belong to the player, for example the gold, the lives and the level.
    for (const std::string_view member : ServerDataComparison::userProgressMembers)
        if (knownUser[member].integer() != save["user"][member].integer()) return false;

    // Compare how many boosters of each kind the player has. If a kind is used up, `save` still lists it, with a count of 0.
    const rt::Value boosters = save["user_boosters"], knownBoosters = version["user_boosters"];
    for (const rt::Value& booster : boosters.items()) {
        const rt::Value knownBooster = PlayerSave::boosterEntry(knownBoosters, booster["booster_id"].integer());
        if (SaveMerge::hasBoosterChanged(knownBooster, booster)) return false;
    }

    // Compare the results of the won levels.
    return save["levels"] == version["levels"];
}

// The game has changed the save from `before` to `now`, for example because the player has won a level. Makes the same changes in
// `serverData`, the player's data on the server.
void makeSameChanges(rt::Value serverData, const rt::Value& before, const rt::Value& now) {
    rt::Value user = serverData["user"];
    PlayerSave::refillLives(user); // the lives in `before` and `now` have refilled, too
    PlayerDataOnServer(before).addLocalChangesTo(serverData, now);
    // If the player has lost or won a life, the next life refills at a different time.
    const bool hasLivesChanged = before["user"]["life"].integer() != now["user"]["life"].integer();
    if (hasLivesChanged) user.set("life_time", now["user"]["life_time"]);
}

// Returns when the player's next life began to refill. `secondsLeft`: how long this life still needs; 0: no life is missing.
std::uint32_t lifeRefillStart(int secondsLeft) {
    const int secondsPassed = secondsLeft > 0 ? User::DEFAULT_LIFE_REFILL_TIME - secondsLeft : 0;
    return Timestamp::serverTime() - secondsPassed;
}

// Called when the server has sent `answer`, for example after a purchase. `answer` may contain only what has changed.
//
// `data` is the game's copy of the player's data on the server. Makes the same changes in this copy.
void applyServerChanges(rt::Value& data, const rt::Value& answer) {
    // Copy the new values about the player, for example the gold.
    for (const auto& [name, value] : answer["user"].members()) data["user"].set(name, value);

    // The answer says how long the next life still needs. `data` must contain the time at which this life began to refill.
    const rt::Value secondsUntilNextLife = answer["user"]["my_time"];
    if (secondsUntilNextLife.exists()) data["user"].set("life_time", lifeRefillStart(secondsUntilNextLife.integer()));

    // Replace the list of boosters. The server leaves out boosters that are used up, but `data` lists them with a count of 0.
    if (answer["user_boosters"].isList()) {
        const rt::Value newBoosters = answer["user_boosters"].copy();
        SaveMerge::addEmptyBoosterEntries(newBoosters, data["user_boosters"]);
        data.set("user_boosters", newBoosters);
    }

    // Replace the results of the won levels.
    if (answer["levels"].isList()) data.set("levels", answer["levels"].copy());
}

// Returns a copy of the server's data, without the won levels. The game later compares this copy with the save, to find the
// player's changes. For levels, the game needs no comparison, because it always keeps the better score.
rt::Value copyForSave(const rt::Value& data) {
    rt::Value user = PlayerSave::selectMembers(data["user"], ServerDataComparison::userProgressMembers);
    user.set("life_time", data["user"]["life_time"]); // needed to calculate how many lives have refilled since then
    return rt::Value::record({{"user", user}, {"user_boosters", data["user_boosters"]}}).copy();
}

// Each lost answer adds versions at the end of the list. If there are too many, keeps only the first one, which is right if the
// server has received none of the commands, and the newest ones.
void limitVersionCount(rt::Value& list) {
    rt::Value::Items& versions = list.items();
    const int surplus = int(versions.size()) - maxVersions;
    if (surplus > 0) versions.erase(versions.begin() + 1, versions.begin() + 1 + surplus);
}

} // namespace

PlayerDataOnServer::PlayerDataOnServer(const rt::Value& save, const std::vector<int>& unreportedUses)
    : serverDataGuesses_{PlayerSave::selectMembers(save, {"user", "user_boosters", "levels"}).copy()} {
    for (const int id : unreportedUses) {
        rt::Value booster = PlayerSave::boosterEntry(asRecord()["user_boosters"], id);
        if (booster.exists()) booster.set("count", booster["count"].integer() + 1);
    }
}

PlayerDataOnServer PlayerDataOnServer::combineGuesses(const PlayerDataOnServer& one, const PlayerDataOnServer& other) {
    PlayerDataOnServer both = one;
    both.serverDataGuesses_.insert(both.serverDataGuesses_.end(), other.serverDataGuesses_.begin(),
                                   other.serverDataGuesses_.end());
    return both;
}

// -- the copy of the server's data in the save

void PlayerDataOnServer::removeServerDataFrom(rt::Value& save) { save.remove(knownServerDataKey); }

void PlayerDataOnServer::markAsSynchronized(rt::Value save) {
    save.set("lostNetOnSoc", false);
    removeServerDataFrom(save);
}

PlayerDataOnServer PlayerDataOnServer::readFrom(const rt::Value& save) {
    PlayerDataOnServer stored;
    const rt::Value versions = save[knownServerDataKey].copy();
    // Older versions of the game stored a single record instead of a list.
    stored.serverDataGuesses_ = versions.isRecord() ? rt::Value::Items{versions} : versions.items();
    return stored;
}

// Stores in `save` how much gold, lives and boosters the player has on the server.
//
// After a lost answer, the game does not know this exactly. It then stores all possible versions, for example one with 100 gold,
// and one with 70 gold and a bought booster. The server's next answer shows which version is right.
void PlayerDataOnServer::writeTo(rt::Value& save) const {
    const bool isServerDataUnknown = serverDataGuesses_.empty();
    if (isServerDataUnknown) return removeServerDataFrom(save); // removes what an earlier call has stored

    rt::Value storedVersions = rt::Value::list();
    for (const rt::Value& version : serverDataGuesses_) {
        const rt::Value storedVersion = copyForSave(version); // gold, lives, boosters and the like
        const bool isDuplicate = storedVersions.indexOf(storedVersion) >= 0;
        if (!isDuplicate) storedVersions.push(storedVersion);
    }
    limitVersionCount(storedVersions); // keeps the save small, even after many lost answers
    save.set(knownServerDataKey, storedVersions);
}

// -- the server's data after a change

PlayerDataOnServer PlayerDataOnServer::copyWithChanges(const std::function<void(rt::Value version)>& change) const {
    PlayerDataOnServer changed;
    for (const rt::Value& version : serverDataGuesses_) {
        changed.serverDataGuesses_.push_back(version.copy());
        change(changed.serverDataGuesses_.back());
    }
    return changed;
}

PlayerDataOnServer PlayerDataOnServer::updatedWith(const rt::Value& answer) const {
    return copyWithChanges([&answer](rt::Value version) { applyServerChanges(version, answer); });
}

PlayerDataOnServer PlayerDataOnServer::afterPaying(int gold, int boosterId) const {
    return copyWithChanges([gold, boosterId](const rt::Value& data) {
        PlayerSave::addGold(data["user"], -gold);
        PlayerSave::spendBooster(data, boosterId);
    });
}

PlayerDataOnServer PlayerDataOnServer::withChangesBetween(const rt::Value& before, const rt::Value& now) const {
    return copyWithChanges([&](const rt::Value& version) { makeSameChanges(version, before, now); });
}

PlayerDataOnServer PlayerDataOnServer::withLowestAmounts() const {
    PlayerDataOnServer lowest;
    lowest.serverDataGuesses_ = {ServerDataComparison::lowestAmountsOf(serverDataGuesses_)};
    return lowest;
}

// -- comparing the server's data

bool PlayerDataOnServer::matches(const rt::Value& save) const {
    if (serverDataGuesses_.empty() || !save["user_boosters"].isList() || !save["levels"].isList()) return false;
    return std::ranges::all_of(serverDataGuesses_, [&save](const rt::Value& version) { return hasSameData(version, save); });
}

int PlayerDataOnServer::differenceScore(const rt::Value& answer) const {
    int lowest = std::numeric_limits<int>::max();
    for (const rt::Value& version : serverDataGuesses_)
        lowest = std::min(lowest, ServerDataComparison::differenceScore(version, answer));
    return lowest;
}

bool PlayerDataOnServer::hasMoreProgressThan(const rt::Value& answer, int price) const {
    const rt::Value user = answer["user"];
    return std::ranges::all_of(serverDataGuesses_, [&](const rt::Value& version) {
        const int goldAfterPayment = version["user"]["coins"].integer() - price;
        const bool lacksGold = user.has("coins") && user["coins"].integer() < goldAfterPayment;
        return lacksGold || ServerDataComparison::hasLevelDropped(answer, version);
    });
}

// `answer` will replace the data in the save. So adds to it what the player has won and spent on this device since the server had
// the data in this object.
void PlayerDataOnServer::addLocalChangesTo(rt::Value answer, const rt::Value& save) const {
    const bool isServerDataUnknown = serverDataGuesses_.empty();
    if (isServerDataUnknown) return removePlayerData(answer); // the save then keeps its own data
    // Up to this level, both `save` and `answer` already contain the free boosters that the player gets for new levels.
    const int commonLevel = std::min(save["user"]["level"].integer(), answer["user"]["level"].integer());
    const rt::Value serverDataBefore = ServerDataComparison::findPreviousData(answer, serverDataGuesses_, commonLevel);
    SaveMerge::addLocalChanges(answer, serverDataBefore, save);
}

void PlayerDataOnServer::removePlayerData(rt::Value answer) {
    for (const char* const member : {"user", "user_boosters", "levels", "my_time"}) answer.remove(member);
}

} // namespace hollyfen
