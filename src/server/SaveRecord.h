#pragma once

#include "runtime/data/Value.h"

#include <cstdint>

namespace hollyfen {

// What may stand in a save, and the rules of its members. All that comes from outside passes `check` before it reaches a save or
// the player in memory.
class SaveRecord {
public:
    static constexpr int MOST_GOLD = 999'999'999;
    static constexpr int LIVES = 5, LIVES_WITH_AMULET = 8;

    // Takes out of an answer or a foreign save what must not be stored: a member of the wrong kind, a number outside its range, a
    // list with a malformed entry, and an empty list in place of one of `save` that holds something. False when the
    // player, his items or his levels went as a whole.
    static bool check(rt::Value news, const rt::Value& save = {});
    static bool isWhole(const rt::Value& copy); // sound enough to take the place of a save

    static void refillLives(rt::Value user); // one for each whole refill time since `life_time`
    static void addGold(rt::Value user, double amount);
    static rt::Value booster(const rt::Value& list, int id); // its entry, or absent
    static bool owns(const rt::Value& boosters, int id);     // a piece of it, or time
    static bool hasEndlessLives(const rt::Value& boosters);  // with these a level costs no life
    static bool spendBooster(rt::Value save, int id);        // false: he has none
    static int validity(const rt::Value& entry);             // of an amulet: the seconds for which it was bought
    static std::int64_t timeLeft(const rt::Value& amulet);   // by the device's clock
    static bool endsLater(const rt::Value& amulet, const rt::Value& other);
    // A level gives away one piece of the booster that it unlocks. 0: none.
    static int freeBoosterOf(int level);
    static void giveFreeBooster(rt::Value save, int level);
    static rt::Value some(const rt::Value& record, std::initializer_list<const char*> members);
};

} // namespace hollyfen
