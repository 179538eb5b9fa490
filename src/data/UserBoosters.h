#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <string_view>

namespace hollyfen {

// The boosters, amulets and subscriptions that the player owns. Their list belongs to the save, so a change to the list changes
// the save.
class UserBoosters {
public:
    static void setList(const rt::Value& list); // stores `list` itself, not a copy, and starts the countdown of the amulets
    static const rt::Value& list();

    static bool isUserHave(int id); // returns true if the player has the item now or has had it before
    // Returns the number of items, or the remaining seconds if the item expires. -1: the player has never had the item.
    static int getCountById(int id);
    static bool hasAmulet(std::string_view id);
    static bool hasSubscription();
    // Returns the number of seconds until the amulet expires. Returns -1 if the player does not have the amulet.
    static int getAmuletExpire(std::string_view id);
    // The remaining time of an amulet as a number and a unit, for example 2 and "days". Without the amulet: -1 and an empty text.
    static int getAmuletTime(std::string_view id);
    static std::string getAmuletTimeDimensions(std::string_view id);

    // `record`: can contain the members `buyTime`, `days` and `expiresDefault`, which are copied to the player's item.
    static void addBooster(int id, int amount, const rt::Value& record = {});
    static void useBooster(std::string_view id); // reduces the number of these boosters by 1
    // The player gets some boosters for free after a waiting time. Returns a new timer {id, time, start} for each of these
    // boosters that the player has never had.
    static rt::Value emptyTimersBoosters();

private:
    static void reduceRemainingTimes();
};

} // namespace hollyfen
