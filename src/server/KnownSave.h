#pragma once

#include "runtime/data/Value.h"

#include <vector>

namespace hollyfen {

// The player's data that a server has: gold, lives, boosters and won levels. The game uses this class to merge a server's answer
// with the save on this device. The result is the data in the answer, plus all changes that the server does not know yet. If the
// object is empty, it is unknown which data the server has. In this case, the player's data in the answer is ignored.
//
// If a request was not answered, the server may have carried it out or not. The object then contains several possible states of
// the server's data. The next answer shows which state is right: the one with the fewest differences from the answer. Example:
// the player has bought three cat boosters for 145 gold, and the answer was lost. The server has either 1000 gold and no cat
// booster, or 855 gold and three cat boosters. If the next answer contains 865 gold and three cat boosters, the server has
// carried out the purchase, and the player has received another 10 gold. If the answer does not show which state is right, the
// game assumes that the server had the lower numbers. The difference between the save and these numbers then counts as new
// progress, so the player does not lose anything.
class KnownSave {
public:
    KnownSave() = default; // empty: it is unknown which data the server has
    // `unreported`: ids of boosters that the player has used, but whose use was not reported to the server yet. The save no
    // longer contains these boosters, but the server still has them.
    explicit KnownSave(const rt::Value& save, const std::vector<int>& unreported = {});

    // A save can contain an object of this class. The next three functions read this object from the save, remove it and store
    // it. The save of a social network contains such an object while the server does not know all changes in the save. A guest's
    // save contains such an object while a command is unanswered, or if the answer was lost.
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
    // True if each state contains a higher level or more gold than `answer`. The server has then used an older copy of the save.
    // `price` is the gold that the server takes for the command. A difference in gold counts only if it is greater than `price`.
    bool isAheadOf(const rt::Value& answer, int price) const;
    // Compares `save` with the server's data in this object, and adds the differences to `answer`. These are the changes that the
    // server does not know. If this object is empty, the changes are unknown, so the function removes the player's data from
    // `answer`.
    void reconcile(rt::Value answer, const rt::Value& save) const;

private:
    rt::Value stateBefore(const rt::Value& answer, int level) const;

    rt::Value::Items states_; // the possible states, the oldest one first
};

} // namespace hollyfen
