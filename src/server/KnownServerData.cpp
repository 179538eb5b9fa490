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
constexpr std::string_view growingMembers[] = {"level", "max_life",
                                               "first_vip"}; // the player's actions never decrease these members
constexpr std::string_view knownServerDataKey = "known_to_server";
constexpr int maxVersions = 16;

int difference(const rt::Value& before, const rt::Value& now, std::string_view member) {
    return now[member].integer() - before[member].integer();
}

// Compares the counts and the times of purchase, because an amulet that was bought again has the same count as before.
bool hasBoosterChanged(const rt::Value& before, const rt::Value& now) {
    return difference(before, now, "count") != 0 || before["buyTime"].longInteger() != now["buyTime"].longInteger();
}

bool isBetterResult(const rt::Value& level, const rt::Value& known) {
    const rt::Value before = Userlevels::getLevelById(level["level_id"].integer(), known);
    return !before.exists() || difference(before, level, "score") > 0;
}

void addUserChanges(rt::Value answer, const rt::Value& before, const rt::Value& now) {
    rt::Value user = answer["user"];
    for (const std::string_view member : growingMembers)
        if (user.has(member) && difference(before, now, member) > 0)
            user.set(member, std::max(user[member].integer(), now[member].integer()));
    if (user.has("coins")) SaveRecord::addGold(user, difference(before, now, "coins"));
    if (const int lives = difference(before, now, "life"); lives != 0) {
        const int all = user["max_life"].integer(now["max_life"].integer());
        if (user.has("life")) user.set("life", std::clamp(user["life"].integer() + lives, 0, all));
        // `my_time` is the time until the next life. The server has calculated it for a different number of lives.
        user.remove("my_time");
        answer.remove("my_time");
    }
}

// The server's list of boosters (`told`) leaves out boosters that are used up. Adds these boosters to the list with a count of 0.
// Without an entry, the game would treat them as never owned.
void addUsedUpBoosters(rt::Value told, const rt::Value& known) {
    for (const rt::Value& before : known.items()) {
        const int id = before["booster_id"].integer();
        if (ShopListItems::isBoosterIsAmuletWithTime(id) || SaveRecord::boosterEntry(told, id).exists()) continue;
        told.push(rt::Value::record({{"booster_id", id}, {"user_id", before["user_id"]}, {"count", 0}}));
    }
}

void addBoosterChanges(rt::Value told, const rt::Value& known, const rt::Value& owned) {
    for (const rt::Value& kinds : {known, owned}) addUsedUpBoosters(told, kinds);
    for (const rt::Value& now : owned.items()) {
        const int id = now["booster_id"].integer();
        const rt::Value before = SaveRecord::boosterEntry(known, id);
        if (!now.isSameObject(SaveRecord::boosterEntry(owned, id)) || !hasBoosterChanged(before, now)) continue;
        rt::Value entry = SaveRecord::boosterEntry(told, id);
        if (!ShopListItems::isBoosterIsAmuletWithTime(id))
            entry.set("count", std::max(0, entry["count"].integer() + difference(before, now, "count")));
        else if (!entry.exists())
            told.push(now.copy());
        // If the amulet in the server's answer ends later than the amulet in the save on this device, do not change the answer.
        // The player has bought the server's amulet on another device.
        else if (!SaveRecord::endsLater(entry, now))
            for (const auto& [name, value] : now.members()) entry.set(name, value);
    }
}

// Adds the free boosters for all levels above the save's level, up to the level `reached`.
void addFreeBoosters(const rt::Value save, int reached) {
    for (int level = save["user"]["level"].integer() + 1; level <= reached; ++level) SaveRecord::giveFreeBooster(save, level);
}

int boosterCountIn(const rt::Value& state, int item) {
    return SaveRecord::boosterEntry(state["user_boosters"], item)["count"].integer();
}

std::set<int> boosterIdsIn(std::initializer_list<rt::Value> states) {
    std::set<int> kinds;
    for (const rt::Value& state : states)
        for (const rt::Value owned = state["user_boosters"]; const rt::Value& item : owned.items())
            kinds.insert(item["booster_id"].integer());
    return kinds;
}

// Returns how much `answer` differs from `state`. The game does not know exactly which data the server had before `answer`, and
// `state` is one possibility. Lives count only half, because they refill by themselves.
int differenceScore(const rt::Value& state, const rt::Value& answer) {
    const rt::Value before = state["user"].copy(), user = answer["user"];
    SaveRecord::refillLives(before); // the server refills lives, too
    const auto isOther = [&](const char* member) { return user.has(member) && difference(before, user, member) != 0; };
    int count = 2 * (isOther("level") + isOther("coins")) + isOther("life");
    if (answer["user_boosters"].isList())
        for (const int item : boosterIdsIn({state, answer}))
            count += 2 * (boosterCountIn(state, item) != boosterCountIn(answer, item));
    return count;
}

// Returns true if the player's level is lower in `answer` than in `state`. Such an answer cannot be based on the data in `state`,
// because the player's level never decreases.
bool hasLowerLevel(const rt::Value& answer, const rt::Value& state) {
    return answer["user"].has("level") && difference(state["user"], answer["user"], "level") < 0;
}

} // namespace

KnownServerData::KnownServerData(const rt::Value& save, const std::vector<int>& unreported)
    : versions_{SaveRecord::selectMembers(save, {"user", "user_boosters", "levels"}).copy()} {
    for (const int id : unreported)
        if (rt::Value entry = SaveRecord::boosterEntry(certainRecord()["user_boosters"], id); entry.exists())
            entry.set("count", entry["count"].integer() + 1);
}

KnownServerData KnownServerData::readFrom(const rt::Value& save) {
    KnownServerData kept;
    const rt::Value states = save[knownServerDataKey].copy();
    // Older versions of the game stored a single record instead of a list.
    kept.versions_ = states.isRecord() ? rt::Value::Items{states} : states.items();
    return kept;
}

void KnownServerData::removeFrom(rt::Value save) { save.remove(knownServerDataKey); }

// Does not store the results of the levels. They are not needed to merge two saves, because the better result of each level is
// always used.
void KnownServerData::writeTo(rt::Value save) const {
    if (!*this) return removeFrom(save);
    rt::Value kept = rt::Value::list();
    for (const rt::Value& state : versions_) {
        rt::Value user = SaveRecord::selectMembers(state["user"], comparedUserMembers);
        user.set("life_time", state["user"]["life_time"]);
        const rt::Value each = rt::Value::record({{"user", user}, {"user_boosters", state["user_boosters"]}});
        if (kept.indexOf(each) < 0) kept.push(each.copy());
    }
    // Each entry of `kept` is a possible version of the server's data. If there are too many versions, keep only the oldest one
    // and the newest ones, because one of these is most likely the right version.
    if (kept.size() > maxVersions) kept.items().erase(kept.items().begin() + 1, kept.items().end() - (maxVersions - 1));
    save.set(knownServerDataKey, kept);
}

KnownServerData KnownServerData::withVersionsOf(const KnownServerData& other) const {
    KnownServerData either = *this;
    either.versions_.insert(either.versions_.end(), other.versions_.begin(), other.versions_.end());
    return either;
}

KnownServerData KnownServerData::updatedWith(const rt::Value& answer) const {
    KnownServerData next;
    for (const rt::Value& state : versions_) {
        rt::Value each = state.copy(), user = each["user"];
        for (const auto& [name, value] : answer["user"].members()) user.set(name, value);
        // Calculate `life_time`, the time at which the countdown to the next life started. The answer contains only `my_time`,
        // the number of seconds until this countdown ends.
        if (const int left = answer["user"]["my_time"].integer(-1); left >= 0)
            user.set("life_time", Timestamp::serverTime() - (left > 0 ? User::DEFAULT_LIFE_REFILL_TIME - left : 0));
        for (const std::string_view list : {"user_boosters", "levels"})
            if (answer[list].isList()) each.set(list, answer[list].copy());
        addUsedUpBoosters(each["user_boosters"], state["user_boosters"]);
        next.versions_.push_back(each);
    }
    return next;
}

KnownServerData KnownServerData::afterPaying(int gold, int booster) const {
    KnownServerData less;
    for (const rt::Value& state : versions_) {
        less.versions_.push_back(state.copy());
        SaveRecord::addGold(less.versions_.back()["user"], -gold);
        SaveRecord::spendBooster(less.versions_.back(), booster);
    }
    return less;
}

KnownServerData KnownServerData::withSameChanges(const rt::Value& before, const rt::Value& now) const {
    KnownServerData next;
    for (const rt::Value& state : versions_) {
        const rt::Value each = state.copy();
        rt::Value user = each["user"];
        SaveRecord::refillLives(user);
        KnownServerData(before).addLocalChangesTo(each, now);
        if (difference(before["user"], now["user"], "life") != 0) user.set("life_time", now["user"]["life_time"]);
        next.versions_.push_back(each);
    }
    return next;
}

KnownServerData KnownServerData::withLowestAmounts() const {
    KnownServerData one;
    one.versions_ = {likelyDataBefore({}, 0)};
    return one;
}

bool KnownServerData::isCloserTo(const rt::Value& answer, const KnownServerData& other) const {
    const auto fewest = [&answer](const KnownServerData& known) {
        int count = std::numeric_limits<int>::max();
        for (const rt::Value& state : known.versions_) count = std::min(count, differenceScore(state, answer));
        return count;
    };
    return fewest(*this) < fewest(other);
}

// Returns the player's data that the server probably had before it sent `answer`. If an amount of gold, lives or boosters is
// uncertain, returns the lowest likely amount, because this is best for the player. `addLocalChangesTo` compares the save on this
// device with the returned data, and adds the difference to `answer`. So the lower the returned amount, the more the player gets.
rt::Value KnownServerData::likelyDataBefore(const rt::Value& answer, int level) const {
    std::vector<std::pair<rt::Value, int>> states;
    int fewest = std::numeric_limits<int>::max();
    for (const rt::Value& state : versions_) {
        const int penalty = hasLowerLevel(answer, state) ? 1000 : 0; // the player's level never decreases
        const auto& [each, missed] = states.emplace_back(state.copy(), differenceScore(state, answer) + penalty);
        fewest = std::min(fewest, missed);
        SaveRecord::refillLives(each["user"]);
        // The answer and the save on this device already contain the free boosters for the levels up to `level`. Add these
        // boosters to `each`, the server's earlier data, too. Otherwise, `addLocalChangesTo` would treat them as new and add them
        // to the answer again.
        addFreeBoosters(each, level);
    }
    // `states` contains the possible versions of the data that the server had before `answer`. `lowest` returns the lowest
    // amount, for example of gold, in the likely versions. `amountIn` reads the amount from one version.
    const auto lowest = [&](const auto& amountIn) {
        int amount = std::numeric_limits<int>::max();
        for (const auto& [state, missed] : states) {
            const bool isLikely = missed == fewest || amountIn(state) == amountIn(answer);
            if (isLikely) amount = std::min(amount, amountIn(state));
        }
        return amount;
    };
    const rt::Value before = states.front().first.copy();
    rt::Value user = before["user"], boosters = before["user_boosters"];
    for (const char* const member : comparedUserMembers)
        user.set(member, lowest([member](const rt::Value& state) { return state["user"][member].integer(); }));
    for (const auto& [state, missed] : states)
        for (const int item : boosterIdsIn({state})) {
            if (ShopListItems::isBoosterIsAmuletWithTime(item)) continue; // `addBoosterChanges` handles amulets
            rt::Value entry = SaveRecord::boosterEntry(boosters, item);
            if (!entry.exists()) boosters.push(entry = rt::Value::record({{"booster_id", item}}));
            entry.set("count", lowest([item](const rt::Value& state) { return boosterCountIn(state, item); }));
        }
    return before;
}

bool KnownServerData::matches(const rt::Value& save) const {
    const rt::Value boosters = save["user_boosters"], levels = save["levels"];
    return *this && boosters.isList() && levels.isList() && std::ranges::all_of(versions_, [&](const rt::Value& state) {
        const rt::Value user = state["user"].copy(), known = state["user_boosters"];
        SaveRecord::refillLives(user);
        const auto changed = [&](std::string_view member) { return difference(user, save["user"], member) != 0; };
        const auto changedBooster = [&known](const rt::Value& now) {
            return hasBoosterChanged(SaveRecord::boosterEntry(known, now["booster_id"].integer()), now);
        };
        return std::ranges::none_of(comparedUserMembers, changed) && std::ranges::none_of(boosters.items(), changedBooster) &&
               levels == state["levels"];
    });
}

bool KnownServerData::isAheadOf(const rt::Value& answer, int price) const {
    const rt::Value user = answer["user"];
    return std::ranges::all_of(versions_, [&](const rt::Value& state) {
        return hasLowerLevel(answer, state) || (user.has("coins") && difference(state["user"], user, "coins") < -price);
    });
}

void KnownServerData::addLocalChangesTo(rt::Value answer, const rt::Value& save) const {
    // If this object is empty, the game does not know which changes in `save` the server has not received yet. So remove the
    // player's data from the answer. Otherwise, the answer would overwrite these changes.
    if (!*this) {
        for (const char* const member : {"user", "user_boosters", "levels", "my_time"}) answer.remove(member);
        return;
    }
    const int reached = std::min(save["user"]["level"].integer(), answer["user"]["level"].integer());
    const rt::Value before = likelyDataBefore(answer, reached), levels = save["levels"];
    if (answer.has("user_boosters")) addBoosterChanges(answer["user_boosters"], before["user_boosters"], save["user_boosters"]);
    addUserChanges(answer, before["user"], save["user"]);
    if (!answer.has("levels")) return;
    for (const rt::Value& level : levels.items())
        if (isBetterResult(level, before["levels"]))
            Userlevels::saveLevelRecord(level["level_id"].integer(), level["score"].integer(), answer["levels"]);
}

} // namespace hollyfen
