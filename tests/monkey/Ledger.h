#pragma once

#include "monkey/Find.h"
#include "monkey/Habitat.h"

namespace monkey {

// Keeps the books of what the player owns on each network, across kills, and throws a Find when the save holds less than it
// should.
class Ledger {
public:
    Ledger(Habitat& habitat, rt::Value memory) : habitat_(habitat), memory_(std::move(memory)) {}

    void followStarts();    // in each frame
    void check(double now); // seconds in the foreground
    void keep();            // in the memory, for the next run

private:
    // A reason for which something may go. It holds a little longer than it is seen, until what was paid or used shows.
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
    int livesDue_ = 0; // for starts of levels
    bool wasStarting_ = false;
    std::string starter_; // the network on which the last level began
    double now_ = 0, lastShownRight_ = 0, lastExcuseForWin_ = 0, lastExcuseForOrder_ = 0;
};

} // namespace monkey
