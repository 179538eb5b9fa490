#pragma once

#include "runtime/data/Value.h"

#include <vector>

namespace hollyfen {

// The player's data that a server has: gold, lives, boosters and won levels. The game compares this data with the save to find
// the changes that the server does not know. If the object is empty, the server's data is unknown.
//
// After a lost answer, the server may have carried out the request or not. The object then contains both possible states of the
// server's data. The next answer shows which state is right. If it does not, the game assumes the lower numbers, so that the
// player does not lose anything.
class KnownSave {
public:
    KnownSave() = default; // empty: it is unknown which data the server has
    // `unreported`: ids of used boosters that the save no longer contains, but that the server still has.
    explicit KnownSave(const rt::Value& save, const std::vector<int>& unreported = {});

    // The next three functions read this object from a save, remove it and store it.
    // - An account's save contains this object while the server does not know all changes in the save.
    // - A guest's save contains this object while a command is unanswered, or if its answer was lost.
    static KnownSave keptIn(const rt::Value& save);
    static void forgetIn(rt::Value save);
    void keepIn(rt::Value save) const;

    explicit operator bool() const { return !states_.empty(); }
    // Returns the server's data. Must be called only if the object has a single state.
    rt::Value record() const { return states_.empty() ? rt::Value() : states_.front(); }

    KnownSave orElse(const KnownSave& other) const; // returns the possible states of both objects
    KnownSave after(const rt::Value& answer) const; // returns the states, updated with the data in `answer`
    // Returns the states after the server has taken this amount of gold and one booster with the id `booster` (0: none).
    KnownSave afterTaking(int gold, int booster) const;
    // Applies the difference between the saves `before` and `now` to each state, and returns the new states.
    KnownSave afterChange(const rt::Value& before, const rt::Value& now) const;
    KnownSave least() const; // returns a single state that contains the lowest value of each number

    // True if all states equal `save`, except for lives that have refilled in the meantime. False if the object is empty.
    bool matches(const rt::Value& save) const;
    // True if `answer` has fewer differences from this object than from `other`.
    bool fitsBetter(const rt::Value& answer, const KnownSave& other) const;
    // True if `answer` has less progress than all states, so the server has used an older copy of the save. `price`: gold that
    // the command costs.
    bool isAheadOf(const rt::Value& answer, int price) const;
    // Adds all changes in `save` that the server does not know to `answer`. If this object is empty, removes the player's data
    // from `answer`.
    void reconcile(rt::Value answer, const rt::Value& save) const;

private:
    rt::Value stateBefore(const rt::Value& answer, int level) const;

    rt::Value::Items states_; // the possible states, the oldest one first
};

} // namespace hollyfen
