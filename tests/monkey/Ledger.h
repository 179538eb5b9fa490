#pragma once

#include "monkey/Find.h"
#include "monkey/Habitat.h"

namespace monkey {

// Tracks what the player owns on each network, across restarts. Throws a Find if the save contains less than it should.
class Ledger {
public:
    Ledger(Habitat& habitat, rt::Value memory) : habitat_(habitat), memory_(std::move(memory)) {}

    void followStarts();    // must be called in each frame
    void check(double now); // `now`: seconds in the foreground
    void keep();            // saves the state in `memory` for the next run

private:
    // A valid reason for a loss, for example an open shop. It stays valid for a few seconds, because payments and used items
    // show up late in the save.
    class Occasion {
    public:
        void note(bool seen, double now, bool worldLags);
        explicit operator bool() const { return holds_; }

    private:
        double last_ = -1e9, lastLook_ = 0;
        bool holds_ = false;
    };

    void noteOccasions();
    void checkOrders();
    void checkPossessions();
    bool mayFall(const std::string& what, int from, int to);
    void checkWin();

    Habitat& habitat_;
    rt::Value memory_;
    Occasion toPay_, toUse_, toStart_, toChooseSave_;
    int livesDue_ = 0; // lives that started levels may still cost
    bool wasStarting_ = false;
    std::string starter_; // the network on which the last level began
    double now_ = 0, lastShownRight_ = 0, lastExcuseForWin_ = 0, lastExcuseForOrder_ = 0;
};

} // namespace monkey
