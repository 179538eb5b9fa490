#pragma once

#include "runtime/data/Value.h"

#include <vector>

namespace hollyfen {

// What a server knows about a save: the data of the player, the boosters and the levels at one moment. This class decides how a
// server's answer and the save on this device are merged. The server's data is right for everything that the server knew when the
// command was sent. The changes that were made on this device since then are added to it. If the object is empty, it is unknown
// what the server knows, and the player's data in its answer is ignored.
//
// If a request was not answered, the server may have carried it out or not. The object then contains several possible states of
// the server. The next answer shows which state is the right one: the one with the fewest differences from the answer. Example:
// the player has bought three cat boosters for 145 gold, and the answer was lost. The server has either 1000 gold and no cat
// booster, or 855 gold and three cat boosters. If the next answer contains 865 gold and three cat boosters, the server has
// counted the purchase, and the player has received another 10 gold. If the answer does not show which state is right, the lower
// numbers are used, so that the player ends up with more.
class KnownSave {
public:
    KnownSave() = default; // empty: it is unknown what the server knows
    // `unreported`: ids of boosters that the player has used, but whose use was not reported to the server yet. The save no
    // longer contains these boosters, but the server still has them.
    explicit KnownSave(const rt::Value& save, const std::vector<int>& unreported = {});

    // These functions read, delete and write the object that is stored in a save. A save contains such an object while the server
    // does not know all changes in the save, or while a command is unanswered.
    static KnownSave keptIn(const rt::Value& save);
    static void forgetIn(rt::Value save);
    void keepIn(rt::Value save) const;

    explicit operator bool() const { return !states_.empty(); }
    // Returns the state. Use this function only if the object has a single state.
    rt::Value record() const { return states_.empty() ? rt::Value() : states_.front(); }

    KnownSave orElse(const KnownSave& other) const; // returns the possible states of both objects
    KnownSave after(const rt::Value& answer) const; // returns the states, updated with the server's answer
    // Returns the states without this amount of gold and without one booster with the id `booster` (0: none).
    KnownSave afterTaking(int gold, int booster) const;
    // Returns the states with the same changes as between the saves `before` and `now`.
    KnownSave afterChange(const rt::Value& before, const rt::Value& now) const;
    KnownSave least() const; // returns one state with the lowest value of each number

    // True if all states equal `save`, except for lives that have refilled in the meantime. False if the object is empty.
    bool matches(const rt::Value& save) const;
    // True if `answer` has fewer differences from this object than from `other`.
    bool fitsBetter(const rt::Value& answer, const KnownSave& other) const;
    // True if `answer` has a lower level than the states, or if its gold is lower by more than `price`. The server has then used
    // an older copy of the save.
    bool isAheadOf(const rt::Value& answer, int price) const;
    // Adds to `answer` all changes that the device has made to `save` since the server had this state. If this object is empty,
    // these changes are unknown, so the function removes the player's data from `answer` instead.
    void reconcile(rt::Value answer, const rt::Value& save) const;

private:
    rt::Value stateBefore(const rt::Value& answer, int level) const;

    rt::Value::Items states_; // the possible states; the server certainly had the first one at some time
};

} // namespace hollyfen
