#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <string_view>

namespace hollyfen {

// The items that the player owns. Boosters are counted in units; amulets and subscriptions have a remaining time. The list is
// shared with the save in memory, so a change made here is written with the next save.
class UserBoosters {
public:
    static void setList(const rt::Value& list); // keeps a reference to `list`, no copy; starts the countdown of timed items
    static const rt::Value& list();

    static bool isUserHave(int id);  // true if there is an entry, even with a count of 0
    static int getCountById(int id); // units, or seconds left for a timed item; -1: no entry
    static bool hasAmulet(std::string_view id);
    static bool hasSubscription();
    static int getAmuletExpire(std::string_view id);                 // seconds left; -1: none
    static int getAmuletTime(std::string_view id);                   // time left in the displayed unit; -1: none
    static std::string getAmuletTimeDimensions(std::string_view id); // the displayed unit: minutes, hours or days

    static void addBooster(int id, int amount, const rt::Value& record = {});
    static void useBooster(std::string_view id);
    static rt::Value emptyTimersBoosters(); // new timers {id, time, start} for the free boosters that the player never had

private:
    static void countDown();
};

} // namespace hollyfen
