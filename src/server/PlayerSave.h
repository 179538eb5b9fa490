#pragma once

#include "runtime/data/Value.h"

#include <cstdint>

namespace hollyfen {

// Defines what a save may contain. All data from servers and other devices must pass `removeInvalidMembers` before the game uses
// it.
class PlayerSave {
public:
    static constexpr int MAX_GOLD = 999'999'999;
    static constexpr int MAX_LIVES = 5, MAX_LIVES_WITH_AMULET = 8;

    // Removes invalid members from `record`, which is a server's answer or a save. Also removes an empty list of levels or
    // boosters if `save` contains won levels or boosters that the empty list would replace. Returns false if `user`,
    // `user_boosters` or `levels` was removed.
    static bool removeInvalidMembers(rt::Value& record, const rt::Value& save = {});
    // Returns false if `removeInvalidMembers` would remove `user`, `user_boosters` or `levels`.
    static bool hasValidPlayerData(const rt::Value& record);
    static bool isComplete(const rt::Value& save); // true if `save` is valid and complete, so that it can replace another save

    static void refillLives(rt::Value user); // adds the lives that have refilled since the time stored in `life_time`
    static void addGold(rt::Value user, double amount);
    static rt::Value boosterEntry(const rt::Value& list, int id); // returns the booster's entry, or an absent value
    static bool hasBooster(const rt::Value& boosters, int id);    // for an amulet: true if it has not expired
    static bool hasEndlessLives(const rt::Value& boosters);       // true if a lost level costs no life
    static bool spendBooster(rt::Value save, int id); // takes one booster from the save; returns false if there is none
    // Returns the number of seconds for which the amulet was bought.
    static int amuletDuration(const rt::Value& entry);
    static std::int64_t timeLeft(const rt::Value& amulet); // returns the amulet's remaining time in seconds
    static bool endsLater(const rt::Value& amulet, const rt::Value& other);
    // Returns the id of the booster that the player gets for free on reaching this level. 0: none.
    static int freeBoosterForLevel(int level);
    static void giveFreeBooster(rt::Value save, int level);
    // Returns a new record that contains only the listed members of `record`.
    static rt::Value selectMembers(const rt::Value& record, std::initializer_list<const char*> members);
};

} // namespace hollyfen
