#pragma once

#include "runtime/data/Value.h"

#include <vector>

namespace hollyfen {

// The locations of the map. Each contains a range of levels. Some open only with the help of friends or after a waiting time.
class LocationList {
public:
    struct Location {
        int id, from, to;
        bool lock;
    };

    static LocationList& getInstance();

    void initList(const rt::Value& records); // only the first call has an effect
    const std::vector<Location>& locations() const { return locations_; }
    static inline int maxlevel = 0; // last level of the map
    static int maxLocation();

    static int firstLevelOfLocation(int id); // 0 when there is no such location
    static int lastLevelOfLocation(int id);
    int locationEndingAt(int level) const;
    int levelOfLocation(int level) const; // id of the location that holds the level, or 0
    int numLevelOfLocation(int id) const; // number of levels in the location

    static void setUnLocksConfig(const rt::Value& table);
    static int getUnLocksCount(int key); // friends needed to open the location after level `key`
    void initFriendsUnlock(const rt::Value& list);
    const rt::Value& getUnlockersFriend() const { return friendsUnlocks_; } // list of {level_id, who_unlock_user_id}

    static void setOpenLocationTimer(int seconds);
    static void checkStartOpenLocationTimer(); // called after every server response
    static void stopLockTimer();
    static int openLockTimer(); // seconds until the next location opens by itself; 0 while no timer runs

    void checkEpisodeComplete(int level); // called after a won level

private:
    LocationList() = default;
    std::vector<Location> locations_;
    rt::Value friendsUnlocks_;
};

} // namespace hollyfen
