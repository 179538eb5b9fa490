#include "server/LikelyServerData.h"

#include "data/ShopListItems.h"
#include "server/SaveRecord.h"

#include <algorithm>
#include <set>
#include <string_view>
#include <vector>

namespace hollyfen {
namespace {

// A version of the player's data that the server may have had before its answer.
struct Version {
    rt::Value data;
    bool isMostLikely; // true if no other version is more similar to the answer
};

// Returns a copy of `version` that also contains what the player has received automatically since then: refilled lives, and the
// free boosters for new levels up to `reachedLevel`.
rt::Value broughtUpToDate(const rt::Value& version, int reachedLevel = 0) {
    const rt::Value data = version.copy();
    SaveRecord::refillLives(data["user"]);
    for (int level = data["user"]["level"].integer() + 1; level <= reachedLevel; ++level)
        SaveRecord::giveFreeBooster(data, level);
    return data;
}

// Returns how much `version` differs from the server's answer. The result is very high if the answer contains a lower level,
// because the player's level never decreases.
int differenceOrPenalty(const rt::Value& version, const rt::Value& answer) {
    const int penalty = LikelyServerData::hasLowerLevel(answer, version) ? 1000 : 0;
    return LikelyServerData::differenceScore(version, answer) + penalty;
}

int boosterCountIn(const rt::Value& data, int id) {
    return SaveRecord::boosterEntry(data["user_boosters"], id)["count"].integer();
}

void setBoosterCount(rt::Value data, int id, int count) {
    rt::Value boosters = data["user_boosters"], entry = SaveRecord::boosterEntry(boosters, id);
    if (!entry.exists()) {
        entry = rt::Value::record({{"booster_id", id}});
        boosters.push(entry);
    }
    entry.set("count", count);
}

std::set<int> boosterIdsIn(std::initializer_list<rt::Value> versions) {
    std::set<int> ids;
    for (const rt::Value& version : versions) {
        const rt::Value boosters = version["user_boosters"];
        for (const rt::Value& booster : boosters.items()) ids.insert(booster["booster_id"].integer());
    }
    return ids;
}

// The server had one of these `versions` of the player's data before it sent `answer`, for example with 100 gold or with 70.
// Returns how much gold the server probably had. `amountIn` reads the gold from a version or from the answer. It can also read
// the number of lives or boosters instead.
//
// If several amounts are likely, returns the lowest one. If the result is too low, the player gets some gold twice. If it were
// too high, the player would lose gold.
template <class AmountIn>
int lowestLikelyAmount(const std::vector<Version>& versions, const rt::Value& answer, const AmountIn& amountIn) {
    std::vector<int> likelyAmounts; // never empty, because at least one version is the most likely one
    for (const Version& version : versions) {
        const int amount = amountIn(version.data);
        const bool isSameInAnswer = amount == amountIn(answer); // likely, because a command changes only a few amounts
        if (version.isMostLikely || isSameInAnswer) likelyAmounts.push_back(amount);
    }
    return std::ranges::min(likelyAmounts);
}

// The game does not know exactly which data the server had before it sent `answer`. For example, the answer to a purchase for 30
// gold was lost. The server then had either 100 gold, or 70 gold and a new booster: these are the two `versions`. Returns a
// record with the likely amounts of gold, lives and boosters.
//
// If several amounts are likely, uses the lowest one. The player may then get something twice, but loses nothing.
rt::Value combineVersions(const std::vector<Version>& versions, const rt::Value& answer) {
    const rt::Value combined = versions.front().data.copy();
    rt::Value user = combined["user"]; // a part of `combined`, not a copy

    for (const char* const member : LikelyServerData::comparedUserMembers) { // gold, lives and the like
        const auto amountIn = [member](const rt::Value& data) { return data["user"][member].integer(); };
        user.set(member, lowestLikelyAmount(versions, answer, amountIn));
    }
    for (const Version& version : versions)
        for (const int id : boosterIdsIn({version.data})) {
            const bool isAmulet = ShopListItems::isBoosterIsAmuletWithTime(id);
            if (isAmulet) continue; // an amulet works until a certain time, so it has no amount
            const auto countIn = [id](const rt::Value& data) { return boosterCountIn(data, id); };
            setBoosterCount(combined, id, lowestLikelyAmount(versions, answer, countIn));
        }
    return combined;
}

// The server had one of these `versions` of the player's data before it sent `answer`. Finds out which version is most likely:
// the one that differs least from the answer. Several versions can be equally likely.
std::vector<Version> compareWithAnswer(const rt::Value::Items& versions, const rt::Value& answer) {
    std::vector<int> differences;
    for (const rt::Value& version : versions) differences.push_back(differenceOrPenalty(version, answer));
    const int smallestDifference = std::ranges::min(differences);
    std::vector<Version> ratedVersions;
    for (std::size_t i = 0; i < versions.size(); ++i) {
        const bool isMostLikely = differences[i] == smallestDifference;
        ratedVersions.push_back({versions[i], isMostLikely});
    }
    return ratedVersions;
}

} // namespace

// After a lost answer, the game knows only several possible `versions` of the server's data. Finds out which data the server
// probably had before it sent `answer`.
rt::Value LikelyServerData::findDataBefore(const rt::Value& answer, const rt::Value::Items& versions, int commonLevel) {
    std::vector<Version> ratedVersions = compareWithAnswer(versions, answer);
    // Since then, the player has got refilled lives and free boosters, on the server and on this device. So add them here, too.
    for (Version& version : ratedVersions) version.data = broughtUpToDate(version.data, commonLevel);
    return combineVersions(ratedVersions, answer);
}

rt::Value LikelyServerData::withLowestAmounts(const rt::Value::Items& versions) {
    constexpr bool isMostLikely = true; // all versions are equally likely
    std::vector<Version> ratedVersions;
    for (const rt::Value& version : versions) ratedVersions.push_back({broughtUpToDate(version), isMostLikely});
    const rt::Value noAnswer;
    return combineVersions(ratedVersions, noAnswer);
}

// The server has sent `answer`, but the game does not know exactly which data the server had before. `version` is one
// possibility. Returns how much it differs from the answer: the possibility with the lowest result is the most likely one.
int LikelyServerData::differenceScore(const rt::Value& version, const rt::Value& answer) {
    rt::Value userBefore = version["user"].copy();
    SaveRecord::refillLives(userBefore); // the server refills lives, too
    const rt::Value user = answer["user"];
    const auto differsIn = [&](std::string_view member) {
        return user.has(member) && user[member].integer() != userBefore[member].integer();
    };
    int score = 0;
    if (differsIn("level")) score += 2;
    if (differsIn("coins")) score += 2;
    if (differsIn("life")) score += 1; // less important than the other differences, because lives also refill by themselves
    if (!answer["user_boosters"].isList()) return score;
    for (const int id : boosterIdsIn({version, answer}))
        if (boosterCountIn(version, id) != boosterCountIn(answer, id)) score += 2;
    return score;
}

bool LikelyServerData::hasLowerLevel(const rt::Value& answer, const rt::Value& version) {
    return answer["user"].has("level") && answer["user"]["level"].integer() < version["user"]["level"].integer();
}

} // namespace hollyfen
