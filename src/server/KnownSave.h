#pragma once

#include "runtime/data/Value.h"

#include <vector>

namespace hollyfen {

// The player's data that a server has: gold, lives, boosters and won levels. The game compares this data with the save to find
// the changes that the server does not know. If the object is empty, the server's data is unknown.
//
// After a lost answer, the game does not know whether the server has carried out the request. The object then contains both
// possible versions of the server's data. The next answer shows which version is right.
class KnownSave {
public:
    KnownSave() = default; // empty: it is unknown which data the server has
    // `unreported`: ids of used boosters that the save no longer contains, but that the server still has.
    explicit KnownSave(const rt::Value& save, const std::vector<int>& unreported = {});

    // While the save may differ from the server's data, the save also contains a copy of the server's data.
    static KnownSave readFrom(const rt::Value& save); // reads the server's data from the save; empty: not stored
    static void removeFrom(rt::Value save);           // removes the server's data from the save
    void writeTo(rt::Value save) const;               // stores the server's data in the save

    explicit operator bool() const { return !states_.empty(); }
    // Returns the server's data. Must be called only if it is certain which data the server has.
    rt::Value record() const { return states_.empty() ? rt::Value() : states_.front(); }

    // Returns an object that contains the data of this object and of `other`. Needed if it is unknown which of the two objects
    // contains the data that the server has.
    KnownSave combinedWith(const KnownSave& other) const;
    KnownSave after(const rt::Value& answer) const; // returns the server's data, updated with the data in `answer`
    // Returns the server's data after the server has taken this amount of gold and one booster with the id `booster` (0: none).
    KnownSave afterTaking(int gold, int booster) const;
    // Returns the server's data, changed by the difference between the saves `before` and `now`.
    KnownSave afterChange(const rt::Value& before, const rt::Value& now) const;
    // Returns the lowest amounts of gold, lives and boosters that the server may have. Needed if it is uncertain which data the
    // server has.
    KnownSave least() const;

    // True if the server's data certainly equals `save`, except for lives that have refilled in the meantime. False if the
    // server's data is unknown.
    bool matches(const rt::Value& save) const;
    // True if `answer` is more similar to this object than to `other`.
    bool fitsBetter(const rt::Value& answer, const KnownSave& other) const;
    // True if the server's data certainly contains more progress than `answer`, the server's response to a command. `price`:
    // amount of gold that the server takes for this command.
    bool isAheadOf(const rt::Value& answer, int price) const;
    // Adds to the server's `answer` all changes in `save` that the server has not received yet. If this object is empty, these
    // changes are unknown. The function then removes the player's data from `answer`, so that the answer does not overwrite the
    // save.
    void reconcile(rt::Value answer, const rt::Value& save) const;

private:
    rt::Value stateBefore(const rt::Value& answer, int level) const;

    // The server has the data in one of these records. If there are several records, it is unknown in which one. The oldest
    // record is the first.
    rt::Value::Items states_;
};

} // namespace hollyfen
