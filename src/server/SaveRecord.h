#pragma once

#include "runtime/data/Value.h"

#include <cstdint>

namespace hollyfen {

// Defines what a save may contain and the rules for its members. All data from outside must pass `check` before it is written to
// a save or to the player in memory.
class SaveRecord {
public:
    static constexpr int MOST_GOLD = 999'999'999;
    static constexpr int LIVES = 5, LIVES_WITH_AMULET = 8;

    // Removes everything from an answer or a foreign save that must not be stored: members of the wrong type, numbers out of
    // range, lists with a malformed entry, and empty lists that would replace a list with content in `save`. Returns false if the
    // player, the items or the levels had to be removed completely.
    static bool check(rt::Value news, const rt::Value& save = {});
    static bool isWhole(const rt::Value& copy); // true if the copy is valid and complete, so that it can replace a save

    static void refillLives(rt::Value user); // adds one life for each full refill time since `life_time`
    static void addGold(rt::Value user, double amount);
    static rt::Value booster(const rt::Value& list, int id); // returns the booster's entry; absent: none
    static bool owns(const rt::Value& boosters, int id);     // true if a piece or, for an amulet, some time is left
    static bool hasEndlessLives(const rt::Value& boosters);  // true if a lost level costs no life
    static bool spendBooster(rt::Value save, int id);        // returns false if the player has none
    static int validity(const rt::Value& entry);             // the number of seconds for which an amulet was bought
    static std::int64_t timeLeft(const rt::Value& amulet);   // in seconds, by the device's clock
    static bool endsLater(const rt::Value& amulet, const rt::Value& other);
    // Returns the booster that this level unlocks; the player gets one piece for free. 0: none.
    static int freeBoosterOf(int level);
    static void giveFreeBooster(rt::Value save, int level);
    static rt::Value some(const rt::Value& record, std::initializer_list<const char*> members);
};

} // namespace hollyfen
