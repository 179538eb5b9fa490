#pragma once

#include "runtime/data/Value.h"

#include <vector>

namespace hollyfen {

// What a server knows of a save: the player, his items and his levels at one moment. It holds the one rule between a server's
// answer and the game's own: the server is right about all that it knew when the command left, and what the device has changed
// since is kept on top of that. A server that knew nothing says nothing about the player.
class KnownSave {
public:
    KnownSave() = default; // nothing
    // `unreported`: ids of boosters that the save has spent already and whose use the server has still to hear of.
    explicit KnownSave(const rt::Value& save, const std::vector<int>& unreported = {});

    // It lies in the save itself while that server has still to hear of something, or has not answered.
    static KnownSave keptIn(const rt::Value& save);
    static void forgetIn(rt::Value save);
    static void spendIn(const rt::Value& save, int booster); // that server takes one, or has it taken twice
    void keepIn(rt::Value save) const;

    explicit operator bool() const { return known_.exists(); }
    const rt::Value& record() const { return known_; }
    KnownSave after(const rt::Value& answer) const; // by what the server tells itself
    // After a request that was not answered, and that the game has answered itself: the server may have done the same or not. In
    // doubt it knows of less, so that the player has more.
    KnownSave inDoubt(const rt::Value& save, int price = 0) const;
    bool matches(const rt::Value& save) const; // but for what time alone does to it
    // Whether an answer takes back a level, or more gold than a price: its server has worked on an older state than this.
    bool isAheadOf(const rt::Value& answer, int price) const;
    void reconcile(rt::Value answer, const rt::Value& save) const;

private:
    rt::Value userNow() const;

    rt::Value known_;
};

} // namespace hollyfen
