#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <string_view>

namespace hollyfen {

// The player's boosters, amulets and subscriptions. Changes to the list also change the save.
class UserBoosters {
public:
    static void setList(const rt::Value& list); // stores `list` itself, not a copy, and starts the countdown of the amulets
    static const rt::Value& list();

    static bool isUserHave(int id); // returns true if the player has ever had the item
    // Returns the number of items or the remaining seconds; -1: never owned
    static int getCountById(int id);
    static bool hasAmulet(std::string_view id);
    static bool hasSubscription();
    // Returns the number of seconds until the amulet expires. Returns -1 if the player does not have the amulet.
    static int getAmuletExpire(std::string_view id);
    // The amulet's remaining time, split into a number and a unit.
    static int getAmuletTime(std::string_view id);
    static std::string getAmuletTimeDimensions(std::string_view id);

    static void addBooster(int id, int amount, const rt::Value& record = {});
    static void useBooster(std::string_view id);
    // Returns a timer {id, time, start} for each future free booster.
    static rt::Value emptyTimersBoosters();

private:
    static void countDown();
};

} // namespace hollyfen
