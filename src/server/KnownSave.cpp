#include "server/KnownSave.h"

#include "base/Timestamp.h"
#include "data/ShopListItems.h"
#include "data/User.h"
#include "data/Userlevels.h"
#include "server/SaveRecord.h"

#include <algorithm>
#include <string_view>

namespace hollyfen {
namespace {

constexpr std::string_view standing[] = {"level", "max_life", "first_vip"}; // only ever rise by what the player does
constexpr std::string_view counted[] = {"coins", "life"};
constexpr std::string_view memberOfSave = "known_to_server";

int change(const rt::Value& before, const rt::Value& now, std::string_view member) {
    return now[member].integer() - before[member].integer();
}

// An amulet that was bought again has a new start and the old count.
bool differs(const rt::Value& before, const rt::Value& now) {
    return change(before, now, "count") != 0 || before["buyTime"].longInteger() != now["buyTime"].longInteger();
}

bool isBetter(const rt::Value& level, const rt::Value& known) {
    const rt::Value before = Userlevels::getLevelById(level["level_id"].integer(), known);
    return !before.exists() || change(before, level, "score") > 0;
}

void keepUser(rt::Value answer, const rt::Value& before, const rt::Value& now) {
    rt::Value user = answer["user"];
    for (const std::string_view member : standing)
        if (user.has(member) && change(before, now, member) > 0)
            user.set(member, std::max(user[member].integer(), now[member].integer()));
    if (user.has("coins")) SaveRecord::addGold(user, change(before, now, "coins"));
    if (const int lives = change(before, now, "life"); lives != 0) {
        const int all = user["max_life"].integer(now["max_life"].integer());
        if (user.has("life")) user.set("life", std::clamp(user["life"].integer() + lives, 0, all));
        user.remove("my_time"); // it belongs to another number of lives
        answer.remove("my_time");
    }
}

// A server may list only what is owned. A kind that is used up stays, or it would be taken for one that he never had.
void keepKinds(rt::Value told, const rt::Value& known) {
    for (const rt::Value& before : known.items()) {
        const int id = before["booster_id"].integer();
        if (ShopListItems::isBoosterIsAmuletWithTime(id) || SaveRecord::booster(told, id).exists()) continue;
        told.push(rt::Value::record({{"booster_id", id}, {"user_id", before["user_id"]}, {"count", 0}}));
    }
}

void keepBoosters(rt::Value told, const rt::Value& known, const rt::Value& owned) {
    keepKinds(told, known);
    for (const rt::Value& now : owned.items()) {
        const int id = now["booster_id"].integer();
        const rt::Value before = SaveRecord::booster(known, id);
        if (!now.same(SaveRecord::booster(owned, id)) || !differs(before, now)) continue;
        const bool runsOut = ShopListItems::isBoosterIsAmuletWithTime(id);
        rt::Value entry = SaveRecord::booster(told, id);
        if (!entry.exists())
            told.push(now.copy());
        else if (runsOut && SaveRecord::endsLater(entry, now))
            continue; // it was bought again on another device
        else if (runsOut)
            for (const auto& [name, value] : now.members()) entry.set(name, value);
        else
            entry.set("count", std::max(0, entry["count"].integer() + change(before, now, "count")));
    }
}

// What comes free with the levels after that of `before`.
void giveWithLevels(const rt::Value to, const rt::Value& before, int reached, int count = 1) {
    for (int level = before["user"]["level"].integer() + 1; level <= reached; ++level)
        SaveRecord::giveFreeBooster(to, level, count);
}

} // namespace

KnownSave::KnownSave(const rt::Value& save, const std::vector<int>& unreported)
    : known_(SaveRecord::some(save, {"user", "user_boosters", "levels"}).copy()) {
    for (const int id : unreported)
        if (rt::Value entry = SaveRecord::booster(known_["user_boosters"], id); entry.exists())
            entry.set("count", entry["count"].integer() + 1);
}

KnownSave KnownSave::keptIn(const rt::Value& save) {
    KnownSave kept;
    if (save[memberOfSave].isRecord()) kept.known_ = save[memberOfSave].copy();
    return kept;
}

void KnownSave::forgetIn(rt::Value save) { save.remove(memberOfSave); }
void KnownSave::spendIn(const rt::Value& save, int booster) { SaveRecord::spendBooster(save[memberOfSave], booster); }

// Without the levels: of those the better result stands, whoever knows of it.
void KnownSave::keepIn(rt::Value save) const {
    save.set(memberOfSave, SaveRecord::some(known_, {"user", "user_boosters"}).copy());
}

KnownSave KnownSave::after(const rt::Value& answer) const {
    KnownSave next(known_);
    rt::Value user = next.known_["user"];
    for (const auto& [name, value] : answer["user"].members()) user.set(name, value);
    if (const int left = answer["user"]["my_time"].integer(-1); left >= 0) // what `life_time` is at the server
        user.set("life_time", Timestamp::time() - (left > 0 ? User::DEFAULT_LIFE_REFILL_TIME - left : 0));
    for (const std::string_view list : {"user_boosters", "levels"})
        if (answer[list].isList()) next.known_.set(list, answer[list].copy());
    keepKinds(next.known_["user_boosters"], known_["user_boosters"]);
    return next;
}

KnownSave KnownSave::inDoubt(const rt::Value& save, int price) const {
    KnownSave less(known_);
    const auto lower = [](rt::Value known, const rt::Value& now, std::string_view count) {
        known.set(count, std::min(known[count].integer(), now[count].integer()));
    };
    rt::Value user = less.known_["user"], boosters = less.known_["user_boosters"];
    SaveRecord::addGold(user, -price);
    if (change(save["user"], user, "life") > 0) user.set("life_time", save["user"]["life_time"]); // else it is back at once
    for (const std::string_view count : counted) lower(user, save["user"], count);

    const rt::Value now = SaveRecord::some(save, {"user", "user_boosters"}).copy();
    giveWithLevels(now, known_, now["user"]["level"].integer(), -1); // a reckoning adds them by itself
    const rt::Value owned = now["user_boosters"];
    for (const rt::Value& entry : owned.items()) {
        const int id = entry["booster_id"].integer();
        if (ShopListItems::isBoosterIsAmuletWithTime(id)) continue; // the later purchase stands
        if (!SaveRecord::booster(boosters, id).exists()) boosters.push(rt::Value::record({{"booster_id", id}, {"count", 0}}));
        lower(SaveRecord::booster(boosters, id), entry, "count");
    }
    return less;
}

// Lives come back at the server too.
rt::Value KnownSave::userNow() const {
    const rt::Value user = known_["user"].copy();
    SaveRecord::refillLives(user);
    return user;
}

bool KnownSave::matches(const rt::Value& save) const {
    if (!*this) return false;
    const rt::Value user = userNow(), boosters = save["user_boosters"], levels = save["levels"];
    const auto changed = [&](std::string_view member) { return change(user, save["user"], member) != 0; };
    const auto changedBooster = [this](const rt::Value& now) {
        return differs(SaveRecord::booster(known_["user_boosters"], now["booster_id"].integer()), now);
    };
    return std::ranges::none_of(standing, changed) && std::ranges::none_of(counted, changed) &&
           std::ranges::none_of(boosters.items(), changedBooster) && levels == known_["levels"];
}

bool KnownSave::isAheadOf(const rt::Value& answer, int price) const {
    const rt::Value user = answer["user"], known = known_["user"];
    return (user.has("level") && change(known, user, "level") < 0) ||
           (user.has("coins") && change(known, user, "coins") < -price);
}

void KnownSave::reconcile(rt::Value answer, const rt::Value& save) const {
    if (!*this) {
        for (const char* const member : {"user", "user_boosters", "levels", "my_time"}) answer.remove(member);
        return;
    }
    if (answer.has("user_boosters")) {
        // Both have given what comes with the levels that both have seen him reach since.
        const rt::Value known = SaveRecord::some(known_, {"user", "user_boosters"}).copy();
        giveWithLevels(known, known_, std::min(save["user"]["level"].integer(), answer["user"]["level"].integer()));
        keepBoosters(answer["user_boosters"], known["user_boosters"], save["user_boosters"]);
    }
    keepUser(answer, userNow(), save["user"]);
    if (!answer.has("levels")) return;
    const rt::Value levels = save["levels"];
    for (const rt::Value& level : levels.items())
        if (isBetter(level, known_["levels"]))
            Userlevels::saveLevelRecord(level["level_id"].integer(), level["score"].integer(), answer["levels"]);
}

} // namespace hollyfen
