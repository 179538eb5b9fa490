#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <string_view>

namespace hollyfen {

// The items that the player owns. The player owns a certain number of each booster. Amulets and subscriptions expire after some
// time.
//
// The list of these items belongs to the save, so a change to the list changes the save.
class UserBoosters {
public:
    static void setList(const rt::Value& list); // stores `list` itself, not a copy, and starts the countdown of the amulets
    static const rt::Value& list();

    static bool isUserHave(int id); // returns true if the player has the item now or has had it before
    // If the item expires after some time, returns the remaining number of seconds. Otherwise, returns how many of this item the
    // player has. Returns -1 if the player has never had the item.
    static int getCountById(int id);
    static bool hasAmulet(std::string_view id);
    static bool hasSubscription();
    // Returns the number of seconds until the amulet expires. Returns -1 if the player does not have the amulet.
    static int getAmuletExpire(std::string_view id);
    // These two functions return the remaining time of an amulet as the player sees it, for example 2 and "days". If the player
    // does not have the amulet, they return -1 and an empty text.
    static int getAmuletTime(std::string_view id);
    static std::string getAmuletTimeDimensions(std::string_view id);

    static void addBooster(int id, int amount, const rt::Value& record = {});
    static void useBooster(std::string_view id);
    // The player gets some boosters for free after a while. Returns a list of timers {id, time, start}: one timer for each of
    // these boosters that the player has never had.
    static rt::Value emptyTimersBoosters();

private:
    static void countDown();
};

} // namespace hollyfen
