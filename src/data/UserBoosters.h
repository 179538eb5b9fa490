#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <string_view>

namespace hollyfen {

// What the player owns: boosters in units, amulets and subscriptions by the time left. The list is the very list of the save in
// memory, so a change made here is written with the next save.
class UserBoosters {
public:
    static void setList(const rt::Value& list); // no copy; starts the countdown of timed items
    static const rt::Value& list();

    static bool isUserHave(int id);  // an entry exists, whatever its count
    static int getCountById(int id); // units, or seconds left of a timed item; -1 without an entry
    static bool hasAmulet(std::string_view id);
    static bool hasSubscription();
    static int getAmuletExpire(std::string_view id);                 // seconds left; -1: none
    static int getAmuletTime(std::string_view id);                   // for the screen, in minutes, hours or days; -1: none
    static std::string getAmuletTimeDimensions(std::string_view id); // the unit of that number

    static void addBooster(int id, int amount, const rt::Value& record = {});
    static void useBooster(std::string_view id);
    static rt::Value emptyTimersBoosters(); // new refill timers {id, time, start} of the boosters without an entry

private:
    static void countDown();
};

} // namespace hollyfen
