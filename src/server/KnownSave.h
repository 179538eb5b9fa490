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

    explicit operator bool() const { return known_.exists(); }
    const rt::Value& record() const { return known_; }
    bool matches(const rt::Value& save) const; // but for what time alone does to it
    // Whether an answer takes back a level, or more gold than a price: its server has worked on an older state than this.
    bool isAheadOf(const rt::Value& answer, int price) const;
    void reconcile(rt::Value answer, const rt::Value& save) const;

private:
    rt::Value userNow() const;

    rt::Value known_;
};

} // namespace hollyfen
