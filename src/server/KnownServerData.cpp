#include "server/KnownServerData.h"

#include "base/Timestamp.h"
#include "data/ShopListItems.h"
#include "data/User.h"
#include "data/Userlevels.h"
#include "server/SaveRecord.h"

#include <algorithm>
#include <limits>
#include <set>
#include <string_view>

namespace hollyfen {
namespace {

constexpr std::initializer_list<const char*> comparedUserMembers = {"level", "max_life", "first_vip", "coins", "life"};
// The player's actions never decrease these members.
constexpr std::string_view growingMembers[] = {"level", "max_life", "first_vip"};
constexpr std::string_view knownServerDataKey = "known_to_server";
constexpr int maxVersions = 16;

int difference(const rt::Value& before, const rt::Value& now, std::string_view member) {
    return now[member].integer() - before[member].integer();
}

// Compares the counts and the times of purchase, because an amulet that was bought again has the same count as before.
bool hasBoosterChanged(const rt::Value& before, const rt::Value& now) {
    return difference(before, now, "count") != 0 || before["buyTime"].longInteger() != now["buyTime"].longInteger();
}

bool isBetterResult(const rt::Value& result, const rt::Value& earlierResults) {
    const rt::Value earlier = Userlevels::getLevelById(result["level_id"].integer(), earlierResults);
    return !earlier.exists() || difference(earlier, result, "score") > 0;
}

// -- merging the changes on this device with the server's answer

// Compares `save`, the data on this device, with `known`, the data that the server had before its answer. Everything that differs
// was changed on this device. Makes the same changes in `answer`.
void addUserChanges(rt::Value answer, const rt::Value& known, const rt::Value& save) {
    rt::Value user = answer["user"];
    // Use the higher value instead of the sum, because the player may have reached the same level on another device too.
    for (const std::string_view member : growingMembers)
        if (user.has(member) && difference(known, save, member) > 0)
            user.set(member, std::max(user[member].integer(), save[member].integer()));
    if (user.has("coins")) SaveRecord::addGold(user, difference(known, save, "coins"));
    if (const int lives = difference(known, save, "life"); lives != 0) {
        const int maxLives = user["max_life"].integer(save["max_life"].integer());
        if (user.has("life")) user.set("life", std::clamp(user["life"].integer() + lives, 0, maxLives));
        // `my_time` is the time until the next life. The server has calculated it for a different number of lives.
        user.remove("my_time");
        answer.remove("my_time");
    }
}

// The server leaves out boosters that are used up. Adds these boosters with a count of 0 to `answer`, the server's list. Without
// an entry, the game would treat them as never owned.
void addUsedUpBoosters(rt::Value answer, const rt::Value& ownedBefore) {
    for (const rt::Value& booster : ownedBefore.items()) {
        const int id = booster["booster_id"].integer();
        if (ShopListItems::isBoosterIsAmuletWithTime(id) || SaveRecord::boosterEntry(answer, id).exists()) continue;
        answer.push(rt::Value::record({{"booster_id", id}, {"user_id", booster["user_id"]}, {"count", 0}}));
    }
}

// Adds the changes that the player has made on this device to `answer`, the server's list of boosters. The changes are the
// differences between `known`, the boosters that the server had before, and `save`, the boosters in the save on this device.
void addBoosterChanges(rt::Value answer, const rt::Value& known, const rt::Value& save) {
    // From now on, `answer` has an entry for each booster in `known` and in `save`. Only amulets can be missing.
    addUsedUpBoosters(answer, known);
    addUsedUpBoosters(answer, save);
    for (const rt::Value& booster : save.items()) {
        const int id = booster["booster_id"].integer();
        const bool isRepeated = !booster.isSameObject(SaveRecord::boosterEntry(save, id)); // only the first entry counts
        const rt::Value knownBooster = SaveRecord::boosterEntry(known, id);
        if (isRepeated || !hasBoosterChanged(knownBooster, booster)) continue;

        rt::Value entry = SaveRecord::boosterEntry(answer, id);
        if (!ShopListItems::isBoosterIsAmuletWithTime(id)) {
            const int change = difference(knownBooster, booster, "count");
            entry.set("count", std::max(0, entry["count"].integer() + change));
        } else if (!entry.exists()) {
            answer.push(booster.copy());
        } else if (!SaveRecord::endsLater(entry, booster)) {
            for (const auto& [name, value] : booster.members()) entry.set(name, value);
        } // otherwise the server's amulet ends later: the player has bought it on another device, so keep it
    }
}

// Adds the free boosters for all levels above the save's level, up to `reachedLevel`.
void addFreeBoosters(rt::Value save, int reachedLevel) {
    for (int level = save["user"]["level"].integer() + 1; level <= reachedLevel; ++level)
        SaveRecord::giveFreeBooster(save, level);
}

// -- finding out which version of the server's data is right

int boosterCountIn(const rt::Value& data, int id) {
    return SaveRecord::boosterEntry(data["user_boosters"], id)["count"].integer();
}

std::set<int> boosterIdsIn(std::initializer_list<rt::Value> versions) {
    std::set<int> ids;
    for (const rt::Value& version : versions)
        for (const rt::Value boosters = version["user_boosters"]; const rt::Value& booster : boosters.items())
            ids.insert(booster["booster_id"].integer());
    return ids;
}

// Returns how much `answer` differs from `version`, one of the versions that the server may have had before `answer`.
int differenceScore(const rt::Value& version, const rt::Value& answer) {
    rt::Value knownUser = version["user"].copy();
    SaveRecord::refillLives(knownUser); // the server refills lives, too
    const rt::Value user = answer["user"];
    const auto differsIn = [&](const char* member) { return user.has(member) && difference(knownUser, user, member) != 0; };
    int score = 0;
    if (differsIn("level")) score += 2;
    if (differsIn("coins")) score += 2;
    if (differsIn("life")) score += 1; // counts only half, because lives refill by themselves
    if (answer["user_boosters"].isList())
        for (const int id : boosterIdsIn({version, answer}))
            if (boosterCountIn(version, id) != boosterCountIn(answer, id)) score += 2;
    return score;
}

// Returns true if the player's level is lower in `answer` than in `version`. Such an answer cannot be based on the data in
// `version`, because the player's level never decreases.
bool hasLowerLevel(const rt::Value& answer, const rt::Value& version) {
    return answer["user"].has("level") && difference(version["user"], answer["user"], "level") < 0;
}

// One of the possible versions of the data that the server may have had before an answer.
struct Candidate {
    rt::Value data;
    int score; // how much the data differs from the answer
    bool isBestMatch = false;
};

// Finds out which of the possible versions of the server's data fit best to `answer`. `reachedLevel`: the answer and the save on
// this device already contain the free boosters for the levels up to this one.
std::vector<Candidate> rateVersions(const rt::Value::Items& versions, const rt::Value& answer, int reachedLevel) {
    std::vector<Candidate> candidates;
    int bestScore = std::numeric_limits<int>::max();
    for (const rt::Value& version : versions) {
        // The player's level never decreases. So if the answer contains a lower level than a version, this version cannot be
        // right.
        const int penalty = hasLowerLevel(answer, version) ? 1000 : 0;
        Candidate candidate{version.copy(), differenceScore(version, answer) + penalty};
        SaveRecord::refillLives(candidate.data["user"]);
        // Without these boosters, `addLocalChangesTo` would treat them as new and add them to the answer again.
        addFreeBoosters(candidate.data, reachedLevel);
        bestScore = std::min(bestScore, candidate.score);
        candidates.push_back(candidate);
    }
    for (Candidate& candidate : candidates) candidate.isBestMatch = candidate.score == bestScore;
    return candidates;
}

// `candidates` are the possible versions of the data that the server had before `answer`. Returns the lowest amount, for example
// of gold, in the likely versions. The lowest amount is best for the player, see `likelyDataBefore`. `amountIn` is a function
// that reads the amount from one version.
template <class AmountIn>
int lowestLikelyAmount(const std::vector<Candidate>& candidates, const rt::Value& answer, const AmountIn& amountIn) {
    int lowest = std::numeric_limits<int>::max();
    for (const Candidate& candidate : candidates) {
        const int amount = amountIn(candidate.data);
        const bool isLikely = candidate.isBestMatch || amount == amountIn(answer);
        if (isLikely) lowest = std::min(lowest, amount);
    }
    return lowest;
}

// Returns true if `save` has the same data as `version`, except for lives that have refilled in the meantime.
bool hasSameData(const rt::Value& version, const rt::Value& save) {
    rt::Value knownUser = version["user"].copy();
    SaveRecord::refillLives(knownUser);
    for (const std::string_view member : comparedUserMembers)
        if (difference(knownUser, save["user"], member) != 0) return false;
    const rt::Value boosters = save["user_boosters"], knownBoosters = version["user_boosters"];
    for (const rt::Value& booster : boosters.items()) {
        const rt::Value knownBooster = SaveRecord::boosterEntry(knownBoosters, booster["booster_id"].integer());
        if (hasBoosterChanged(knownBooster, booster)) return false;
    }
    return save["levels"] == version["levels"];
}

} // namespace

KnownServerData::KnownServerData(const rt::Value& save, const std::vector<int>& unreported)
    : versions_{SaveRecord::selectMembers(save, {"user", "user_boosters", "levels"}).copy()} {
    for (const int id : unreported) // the server still has these boosters
        if (rt::Value entry = SaveRecord::boosterEntry(onlyVersion()["user_boosters"], id); entry.exists())
            entry.set("count", entry["count"].integer() + 1);
}

void KnownServerData::markAsSynchronized(rt::Value save) {
    save.set("lostNetOnSoc", false);
    removeFrom(save);
}

KnownServerData KnownServerData::readFrom(const rt::Value& save) {
    KnownServerData stored;
    const rt::Value versions = save[knownServerDataKey].copy();
    // Older versions of the game stored a single record instead of a list.
    stored.versions_ = versions.isRecord() ? rt::Value::Items{versions} : versions.items();
    return stored;
}

void KnownServerData::removeFrom(rt::Value save) { save.remove(knownServerDataKey); }

// Stores the server's data in `save`. If it is uncertain which data the server has, this is a list of all possible versions.
//
// Does not store the results of the levels. They are not needed to merge two saves, because the better result of each level is
// always used.
void KnownServerData::writeTo(rt::Value save) const {
    const bool isServerDataUnknown = versions_.empty();
    if (isServerDataUnknown) return removeFrom(save);
    rt::Value stored = rt::Value::list();
    for (const rt::Value& version : versions_) {
        rt::Value user = SaveRecord::selectMembers(version["user"], comparedUserMembers);
        user.set("life_time", version["user"]["life_time"]); // needed to calculate how many lives have refilled since then
        const rt::Value withoutLevels = rt::Value::record({{"user", user}, {"user_boosters", version["user_boosters"]}});
        if (stored.indexOf(withoutLevels) < 0) stored.push(withoutLevels.copy());
    }
    // Each time an answer is lost, the number of possible versions can grow. If there are too many, keep only the oldest one and
    // the newest ones, because one of these is most likely the data that the server really has.
    if (stored.size() > maxVersions) stored.items().erase(stored.items().begin() + 1, stored.items().end() - (maxVersions - 1));
    save.set(knownServerDataKey, stored);
}

KnownServerData KnownServerData::withVersionsOf(const KnownServerData& other) const {
    KnownServerData both = *this;
    both.versions_.insert(both.versions_.end(), other.versions_.begin(), other.versions_.end());
    return both;
}

// If it is uncertain which data the server had, applies `answer` to each possible version of this data.
KnownServerData KnownServerData::updatedWith(const rt::Value& answer) const {
    KnownServerData updated;
    for (const rt::Value& version : versions_) {
        rt::Value data = version.copy(), user = data["user"];
        for (const auto& [name, value] : answer["user"].members()) user.set(name, value);
        // The answer contains only the number of seconds until the next life (`my_time`). So calculate when this life began to
        // refill (`life_time`). 0 seconds: no life is missing.
        if (const int secondsLeft = answer["user"]["my_time"].integer(-1); secondsLeft >= 0) {
            const int secondsPassed = secondsLeft > 0 ? User::DEFAULT_LIFE_REFILL_TIME - secondsLeft : 0;
            user.set("life_time", Timestamp::serverTime() - secondsPassed);
        }
        for (const std::string_view list : {"user_boosters", "levels"})
            if (answer[list].isList()) data.set(list, answer[list].copy());
        addUsedUpBoosters(data["user_boosters"], version["user_boosters"]); // the list in the answer lacks these boosters
        updated.versions_.push_back(data);
    }
    return updated;
}

KnownServerData KnownServerData::afterPaying(int gold, int boosterId) const {
    KnownServerData paid;
    for (const rt::Value& version : versions_) {
        rt::Value data = version.copy();
        SaveRecord::addGold(data["user"], -gold);
        SaveRecord::spendBooster(data, boosterId);
        paid.versions_.push_back(data);
    }
    return paid;
}

KnownServerData KnownServerData::withSameChanges(const rt::Value& before, const rt::Value& now) const {
    const KnownServerData saveBefore(before);
    KnownServerData changed;
    for (const rt::Value& version : versions_) { // there are several versions if it is uncertain which data the server has
        rt::Value data = version.copy(), user = data["user"];
        SaveRecord::refillLives(user);           // the lives in `before` and `now` have refilled, too
        saveBefore.addLocalChangesTo(data, now); // adds the difference between `before` and `now` to `data`
        if (difference(before["user"], now["user"], "life") != 0) user.set("life_time", now["user"]["life_time"]);
        changed.versions_.push_back(data);
    }
    return changed;
}

KnownServerData KnownServerData::withLowestAmounts() const {
    KnownServerData lowest;
    // Without an answer, all versions are equally likely. So the result contains the lowest amounts of all versions.
    const rt::Value noAnswer;
    lowest.versions_ = {likelyDataBefore(noAnswer, 0)};
    return lowest;
}

bool KnownServerData::isCloserTo(const rt::Value& answer, const KnownServerData& other) const {
    const auto lowestScore = [&answer](const KnownServerData& known) {
        int lowest = std::numeric_limits<int>::max();
        for (const rt::Value& version : known.versions_) lowest = std::min(lowest, differenceScore(version, answer));
        return lowest;
    };
    return lowestScore(*this) < lowestScore(other);
}

// Returns the player's data that the server probably had before it sent `answer`. If an amount of gold, lives or boosters is
// uncertain, returns the lowest likely amount. This is best for the player: `addLocalChangesTo` treats everything above this
// amount as won on this device, and gives it to the player. `reachedLevel`: see `rateVersions`.
rt::Value KnownServerData::likelyDataBefore(const rt::Value& answer, int reachedLevel) const {
    const std::vector<Candidate> candidates = rateVersions(versions_, answer, reachedLevel);
    rt::Value likely = candidates.front().data.copy(), user = likely["user"], boosters = likely["user_boosters"];
    for (const char* const member : comparedUserMembers) {
        const auto amountIn = [member](const rt::Value& data) { return data["user"][member].integer(); };
        user.set(member, lowestLikelyAmount(candidates, answer, amountIn));
    }
    for (const Candidate& candidate : candidates)
        for (const int id : boosterIdsIn({candidate.data})) {
            if (ShopListItems::isBoosterIsAmuletWithTime(id)) continue; // `addBoosterChanges` handles amulets
            rt::Value entry = SaveRecord::boosterEntry(boosters, id);
            if (!entry.exists()) {
                entry = rt::Value::record({{"booster_id", id}});
                boosters.push(entry);
            }
            const auto countIn = [id](const rt::Value& data) { return boosterCountIn(data, id); };
            entry.set("count", lowestLikelyAmount(candidates, answer, countIn));
        }
    return likely;
}

bool KnownServerData::matches(const rt::Value& save) const {
    if (versions_.empty() || !save["user_boosters"].isList() || !save["levels"].isList()) return false;
    return std::ranges::all_of(versions_, [&save](const rt::Value& version) { return hasSameData(version, save); });
}

bool KnownServerData::isAheadOf(const rt::Value& answer, int price) const {
    const rt::Value user = answer["user"];
    return std::ranges::all_of(versions_, [&](const rt::Value& version) {
        const bool lacksGold = user.has("coins") && difference(version["user"], user, "coins") < -price;
        return lacksGold || hasLowerLevel(answer, version);
    });
}

void KnownServerData::addLocalChangesTo(rt::Value answer, const rt::Value& save) const {
    // If this object is empty, the game does not know which changes in `save` the server has not received yet. So remove the
    // player's data from the answer. Otherwise, the answer would overwrite these changes.
    if (!*this) {
        for (const char* const member : {"user", "user_boosters", "levels", "my_time"}) answer.remove(member);
        return;
    }
    // Up to this level, both `save` and `answer` already contain the free boosters that the player gets for new levels.
    const int reachedLevel = std::min(save["user"]["level"].integer(), answer["user"]["level"].integer());
    const rt::Value known = likelyDataBefore(answer, reachedLevel), levels = save["levels"];
    if (answer.has("user_boosters")) addBoosterChanges(answer["user_boosters"], known["user_boosters"], save["user_boosters"]);
    addUserChanges(answer, known["user"], save["user"]);
    if (!answer.has("levels")) return;
    for (const rt::Value& result : levels.items())
        if (isBetterResult(result, known["levels"]))
            Userlevels::saveLevelRecord(result["level_id"].integer(), result["score"].integer(), answer["levels"]);
}

} // namespace hollyfen
