#include "server/KnownSave.h"

#include "data/ShopListItems.h"
#include "data/Userlevels.h"
#include "server/SaveRecord.h"

#include <algorithm>
#include <string_view>

namespace hollyfen {
namespace {

constexpr std::string_view standing[] = {"level", "max_life", "first_vip"}; // only ever rise by what the player does
constexpr std::string_view counted[] = {"coins", "life"};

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
        rt::Value entry = SaveRecord::booster(told, id);
        if (!entry.exists())
            told.push(now.copy());
        else if (now.has("buyTime"))
            for (const auto& [name, value] : now.members()) entry.set(name, value);
        else
            entry.set("count", std::max(0, entry["count"].integer() + change(before, now, "count")));
    }
}

} // namespace

KnownSave::KnownSave(const rt::Value& save, const std::vector<int>& unreported)
    : known_(SaveRecord::some(save, {"user", "user_boosters", "levels"}).copy()) {
    for (const int id : unreported)
        if (rt::Value entry = SaveRecord::booster(known_["user_boosters"], id); entry.exists())
            entry.set("count", entry["count"].integer() + 1);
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
    keepUser(answer, userNow(), save["user"]);
    if (answer.has("user_boosters")) keepBoosters(answer["user_boosters"], known_["user_boosters"], save["user_boosters"]);
    if (!answer.has("levels")) return;
    const rt::Value levels = save["levels"];
    for (const rt::Value& level : levels.items())
        if (isBetter(level, known_["levels"]))
            Userlevels::saveLevelRecord(level["level_id"].integer(), level["score"].integer(), answer["levels"]);
}

} // namespace hollyfen
