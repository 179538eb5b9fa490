#pragma once

#include "runtime/data/Value.h"

#include <vector>

namespace hollyfen {

// What a server knows of a save: the player, his items and his levels at one moment. It holds the one rule between a server's
// answer and the game's own: the server is right about all that it knew when the command left, and what the device has changed
// since is kept on top of that. A server that knew nothing says nothing about the player.
//
// After a request that was not answered the server may have one of several states. Its next word tells which: the one that fits
// it best. Bought are three cats for 145, say, and the server knew of 1000 gold and no cat, or knows of 855 and three: when it
// tells 865 and three, it has counted the purchase, and the other 10 gold are news. Where two fit alike, or another one has just
// the number that is told, the lesser is taken for known, so that the player has more.
class KnownSave {
public:
    KnownSave() = default; // nothing
    // `unreported`: ids of boosters that the save has spent already and whose use the server has still to hear of.
    explicit KnownSave(const rt::Value& save, const std::vector<int>& unreported = {});

    // It lies in the save itself while that server has still to hear of something, or has not answered.
    static KnownSave keptIn(const rt::Value& save);
    static void forgetIn(rt::Value save);
    void keepIn(rt::Value save) const;

    explicit operator bool() const { return !states_.empty(); }
    rt::Value record() const { return states_.empty() ? rt::Value() : states_.front(); } // its only state

    KnownSave orElse(const KnownSave& other) const;                             // the server has one of the two
    KnownSave after(const rt::Value& answer) const;                             // by what the server tells itself
    KnownSave afterTaking(int gold, int booster) const;                         // `booster`: the id of one piece; 0: none
    KnownSave afterChange(const rt::Value& before, const rt::Value& now) const; // as between these states of the device's save
    KnownSave least() const;                                                    // of each number the least that it may have

    bool matches(const rt::Value& save) const; // whichever it has, but for what time alone does to it
    bool fitsBetter(const rt::Value& answer, const KnownSave& other) const;
    // Whether an answer takes back a level, or more gold than a price: its server has worked on an older state than this.
    bool isAheadOf(const rt::Value& answer, int price) const;
    void reconcile(rt::Value answer, const rt::Value& save) const;

private:
    rt::Value stateBefore(const rt::Value& answer, int level) const;

    rt::Value::Items states_; // the first one is what it had for sure at some time
};

} // namespace hollyfen
