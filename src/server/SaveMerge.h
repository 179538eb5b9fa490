#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// Merges the player's progress if both this device and the server have changed it since they had the same data.
class SaveMerge {
public:
    // Finds out what has changed on this device between `before` and `now`, and makes the same changes in `serverSave`. For
    // example, if the player has won 20 gold, `serverSave` gets 20 gold more.
    static void addLocalChanges(rt::Value serverSave, const rt::Value& before, const rt::Value& now);
    // Returns true if the player has used or bought boosters of this kind between `before` and `now`, two entries of a list of
    // boosters.
    static bool hasBoosterChanged(const rt::Value& before, const rt::Value& now);
    // The server leaves out boosters that are used up. Adds them with a count of 0 to `boosters`, the server's list. Without an
    // entry, the game would treat these boosters as never owned.
    static void addEmptyBoosterEntries(rt::Value boosters, const rt::Value& ownedBefore);
};

} // namespace hollyfen
