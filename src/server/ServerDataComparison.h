#pragma once

#include "runtime/data/Value.h"

#include <initializer_list>

namespace hollyfen {

// Finds out which data the server has after an answer was lost.
//
// Without the answer to a command, the game does not know whether the server has carried out the command. So the game keeps
// several versions of the player's data, for example one with 100 gold, and one with 70 gold and a new booster. The server has
// one of these versions. This class compares them with the server's next answer.
class ServerDataComparison {
public:
    // Returns the data that the server probably had before it sent `answer`.
    //
    // If an amount of gold, lives or boosters is still uncertain, the result contains the lowest likely amount. This is best for
    // the player: everything above this amount counts as won on this device, and is added to the account.
    //
    // `commonLevel`: the level that the player has reached both in the answer and on this device. Both already contain the free
    // boosters for the levels up to this one.
    static rt::Value findPreviousData(const rt::Value& answer, const rt::Value::Items& versions, int commonLevel);
    // Returns the lowest amounts of gold, lives and boosters in all versions. Needed if there is no answer to compare with.
    static rt::Value lowestAmountsOf(const rt::Value::Items& versions);

    // Returns how much `answer` differs from `version`. 0: they agree.
    static int differenceScore(const rt::Value& version, const rt::Value& answer);
    // Returns true if the player's level is lower in `answer` than in `version`. Such an answer cannot be based on this version,
    // because the player's level never decreases.
    static bool hasLevelDropped(const rt::Value& answer, const rt::Value& version);

    // The members of the record `user` that are compared.
    static constexpr std::initializer_list<const char*> userProgressMembers = {"level", "max_life", "first_vip", "coins", "life"};
};

} // namespace hollyfen
