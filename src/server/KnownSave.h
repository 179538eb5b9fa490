#pragma once

#include "runtime/data/Value.h"

#include <vector>

namespace hollyfen {

// What a server knows about a save: the player, the items and the levels at one moment. This class decides how a server's answer
// and the device's save are merged: the server is right about everything that it knew when the command was sent, and what the
// device has changed since then is added on top. An empty object means that the server knew nothing, so its answer says nothing
// about the player.
//
// If a request was not answered, the server may be in one of several states. Its next answer shows which one: the state that
// matches best. Example: the player has bought three cats for 145 gold. The server has either 1000 gold and no cat, or 855 gold
// and three cats. If it now answers with 865 gold and three cats, it has counted the purchase, and the other 10 gold are new. If
// two states match equally well, or if another state has exactly the number in the answer, the lower number is taken as known, so
// that the player ends up with more.
class KnownSave {
public:
    KnownSave() = default; // the server knows nothing
    // `unreported`: ids of boosters that are already spent in the save, but whose use has not been reported to the server.
    explicit KnownSave(const rt::Value& save, const std::vector<int>& unreported = {});

    // The object is stored in the save itself while the server does not know of a change, or has not answered a command.
    static KnownSave keptIn(const rt::Value& save);
    static void forgetIn(rt::Value save);
    void keepIn(rt::Value save) const;

    explicit operator bool() const { return !states_.empty(); }
    rt::Value record() const { return states_.empty() ? rt::Value() : states_.front(); } // for an object with one state

    KnownSave orElse(const KnownSave& other) const;     // combines the possible states of both objects
    KnownSave after(const rt::Value& answer) const;     // updated with the server's answer
    KnownSave afterTaking(int gold, int booster) const; // without the gold and one piece of `booster` (an id; 0: none)
    KnownSave afterChange(const rt::Value& before, const rt::Value& now) const; // plus the changes from `before` to `now`
    KnownSave least() const; // one state, with the lowest possible value of each number

    // True if all states equal the save. Lives that have refilled since then do not count as a difference.
    bool matches(const rt::Value& save) const;
    bool fitsBetter(const rt::Value& answer, const KnownSave& other) const;
    // True if the answer takes back a level, or more gold than `price`: then the server has worked on an older state than this.
    bool isAheadOf(const rt::Value& answer, int price) const;
    // Adds to `answer` what the device has changed in `save` since the server was in this state. If this object is empty, removes
    // everything about the player from `answer` instead.
    void reconcile(rt::Value answer, const rt::Value& save) const;

private:
    rt::Value stateBefore(const rt::Value& answer, int level) const;

    rt::Value::Items states_; // the first one is a state that the server certainly had at some time
};

} // namespace hollyfen
