#include "server/ServerDataComparison.h"

#include "data/ShopListItems.h"
#include "server/PlayerSave.h"

#include <algorithm>
#include <limits>
#include <set>
#include <string_view>
#include <vector>

namespace hollyfen {
namespace {

// A version of the player's data that the server may have had before its answer.
struct PlayerDataVersion {
    rt::Value data;
    bool isMostSimilarToAnswer; // true if no other version is more similar to the answer
};

// Returns a copy of `version` that also contains what the player has received automatically since then: refilled lives, and the
// free boosters for new levels up to `reachedLevel`.
rt::Value broughtUpToDate(const rt::Value& version, int reachedLevel = 0) {
    const rt::Value data = version.copy();
    PlayerSave::refillLives(data["user"]);
    for (int level = data["user"]["level"].integer() + 1; level <= reachedLevel; ++level)
        PlayerSave::giveFreeBooster(data, level);
    return data;
}

// Returns how much `version` differs from the server's answer. The result is very high if the answer contains a lower level,
// because the player's level never decreases.
int differenceBetween(const rt::Value& version, const rt::Value& answer) {
    const int penalty = ServerDataComparison::hasLevelDropped(answer, version) ? 1000 : 0;
    return ServerDataComparison::differenceScore(version, answer) + penalty;
}

int boosterCountIn(const rt::Value& data, int id) {
    return PlayerSave::boosterEntry(data["user_boosters"], id)["count"].integer();
}

void setBoosterCount(rt::Value data, int id, int count) {
    rt::Value boosters = data["user_boosters"], entry = PlayerSave::boosterEntry(boosters, id);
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

// After a lost answer, there are several possible `versions` of the player's data on the server, for example one with 100 gold
// and one with 70 gold. Returns the lowest amount of gold that is still likely after the server's next answer, `answer`.
//
// `amountIn` reads the gold from a version. It can also read something else, for example the number of lives.
template <class AmountIn>
int lowestFittingAmount(const std::vector<PlayerDataVersion>& versions, const rt::Value& answer, const AmountIn& amountIn) {
    const int amountInAnswer = amountIn(answer);
    int lowest = std::numeric_limits<int>::max();
    for (const PlayerDataVersion& version : versions) {
        const int amount = amountIn(version.data);
        const bool fitsAnswer = version.isMostSimilarToAnswer || amount == amountInAnswer;
        if (fitsAnswer) lowest = std::min(lowest, amount);
    }
    return lowest;
}

// After a lost answer, there are several possible `versions` of the player's data on the server. Combines these versions into one
// record. Each amount in this record is the lowest amount that is still likely after the server's next answer, `answer`.
rt::Value combineVersions(const std::vector<PlayerDataVersion>& versions, const rt::Value& answer) {
    const rt::Value combined = versions.front().data.copy(); // the next steps replace all amounts in this copy

    // Set the level, the gold, the lives and the like.
    for (const char* const member : ServerDataComparison::userProgressMembers) {
        const auto amountIn = [member](const rt::Value& data) { return data["user"][member].integer(); };
        combined["user"].set(member, lowestFittingAmount(versions, answer, amountIn));
    }

    // Set the number of boosters of each kind that occurs in one of the versions.
    for (const PlayerDataVersion& version : versions)
        for (const int id : boosterIdsIn({version.data})) {
            const bool isAmulet = ShopListItems::isBoosterIsAmuletWithTime(id);
            if (isAmulet) continue; // an amulet works until a certain time, so it has no amount
            const auto countIn = [id](const rt::Value& data) { return boosterCountIn(data, id); };
            setBoosterCount(combined, id, lowestFittingAmount(versions, answer, countIn));
        }
    return combined;
}

// A player has bought a booster for 30 gold, but the server's answer was lost. So the server has either 100 gold, or 70 gold and
// the booster. These are the two `versions` of the player's data.
//
// The server's next answer, `answer`, shows which version is probably right: the one that is most similar to the answer. Marks
// this version. If several versions are equally similar, marks all of them.
std::vector<PlayerDataVersion> rateVersions(const rt::Value::Items& versions, const rt::Value& answer) {
    std::vector<int> differences;
    for (const rt::Value& version : versions) differences.push_back(differenceBetween(version, answer));
    const int smallestDifference = std::ranges::min(differences);

    std::vector<PlayerDataVersion> markedVersions;
    for (std::size_t i = 0; i < versions.size(); ++i) {
        const bool isMostSimilar = differences[i] == smallestDifference;
        markedVersions.push_back({versions[i], isMostSimilar});
    }
    return markedVersions;
}

} // namespace

// Usually, `versions` contains a single version of the server's data. After a lost answer, it contains several possible ones.
// Finds out which data the server probably had before it sent `answer`.
rt::Value ServerDataComparison::findPreviousData(const rt::Value& answer, const rt::Value::Items& versions, int commonLevel) {
    std::vector<PlayerDataVersion> ratedVersions = rateVersions(versions, answer);
    // Since then, the player has got refilled lives and free boosters, on the server and on this device. So add them here, too.
    for (PlayerDataVersion& version : ratedVersions) version.data = broughtUpToDate(version.data, commonLevel);
    return combineVersions(ratedVersions, answer);
}

rt::Value ServerDataComparison::lowestAmountsOf(const rt::Value::Items& versions) {
    constexpr bool isMostSimilar = true; // without an answer to compare with, all versions are equally likely
    std::vector<PlayerDataVersion> ratedVersions;
    for (const rt::Value& version : versions) ratedVersions.push_back({broughtUpToDate(version), isMostSimilar});
    const rt::Value noAnswer;
    return combineVersions(ratedVersions, noAnswer);
}

// Returns how much the server's answer differs from `version`. 0 means that they agree.
//
// The game needs this if it does not know which data the server had before the answer. For example, the player has bought a
// booster for 30 gold, and the server's answer to this was lost. The server then has either 100 gold, or 70 gold and the booster.
// The game calls this function for each of these two versions. The version with the lower result is probably right.
int ServerDataComparison::differenceScore(const rt::Value& version, const rt::Value& answer) {
    // The server refills lives too, so first add the refilled lives to a copy of this version.
    rt::Value userBefore = version["user"].copy();
    PlayerSave::refillLives(userBefore);

    // Compare the level, the gold and the lives. An answer contains only what has changed, so a missing number is no difference.
    // A difference in lives counts less, because lives also refill by themselves.
    const rt::Value user = answer["user"];
    const auto differsIn = [&](std::string_view member) {
        return user.has(member) && user[member].integer() != userBefore[member].integer();
    };
    int score = 0;
    if (differsIn("level")) score += 2;
    if (differsIn("coins")) score += 2;
    if (differsIn("life")) score += 1;

    // Compare the number of boosters of each kind. If the answer contains a list of boosters, this list is complete: the player
    // has none of the missing ones.
    if (!answer["user_boosters"].isList()) return score;
    for (const int id : boosterIdsIn({version, answer}))
        if (boosterCountIn(version, id) != boosterCountIn(answer, id)) score += 2;
    return score;
}

bool ServerDataComparison::hasLevelDropped(const rt::Value& answer, const rt::Value& version) {
    return answer["user"].has("level") && answer["user"]["level"].integer() < version["user"]["level"].integer();
}

} // namespace hollyfen
