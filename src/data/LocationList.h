#pragma once

#include "runtime/data/Value.h"

#include <vector>

namespace hollyfen {

// The locations of the map. Each location contains several levels. Some locations are locked: they open only with the help of
// friends or after a waiting time.
class LocationList {
public:
    struct Location {
        int id, firstLevel, lastLevel;
    };

    static LocationList& getInstance();

    void initList(const rt::Value& records); // only the first call has an effect
    const std::vector<Location>& locations() const { return locations_; }
    static inline int maxLevel = 0; // number of the last level
    static int maxLocation();

    static int firstLevelOfLocation(int id); // returns 0 if there is no such location
    static int lastLevelOfLocation(int id);
    int locationEndingAt(int level) const;
    int levelOfLocation(int level) const; // returns the id of the location that contains the level, or 0
    int numLevelOfLocation(int id) const; // returns the number of levels in the location

    static void setUnLocksConfig(const rt::Value& table);
    static int getUnLocksCount(int lastLevel); // returns how many friends must help to open the location after this level
    void initFriendsUnlock(const rt::Value& list);
    // Returns the friends who have helped to open locations, as a list of records {level_id, who_unlock_user_id}.
    const rt::Value& getUnlockersFriend() const { return unlocksByFriends_; }

    static void setOpenLocationTimer(int seconds);
    static void checkStartOpenLocationTimer(); // must be called after every server response
    static int openLockTimer(); // returns the seconds until the next location opens automatically; 0: no timer is running
    static void stopLockTimer();

    // Shows a dialog if the player has completed a location. Must be called after a won level, before the win is stored.
    void checkEpisodeComplete(int level);

private:
    LocationList() = default;
    std::vector<Location> locations_;
    rt::Value unlocksByFriends_;
};

} // namespace hollyfen
