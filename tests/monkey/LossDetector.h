#pragma once

#include "monkey/Environment.h"
#include "monkey/FoundBug.h"

namespace monkey {

// Remembers what the player owns on each social network, also between runs. Throws a FoundBug if the player loses something
// without a valid reason.
class LossDetector {
public:
    LossDetector(Environment& habitat, rt::Value memory) : environment_(habitat), memory_(std::move(memory)) {}

    void countLevelStarts();         // must be called in each frame
    void checkForLosses(double now); // `now`: seconds that the game has spent in the foreground in this run
    // Must be called at the end of a run. Updates the record `memory` that was passed to the constructor. Pass the same record to
    // the constructor in the next run.
    void finishRun();

private:
    // A valid reason why the player owns less than before, such as an open shop window. Remains valid for a few seconds, because
    // the game saves purchases with a delay.
    class LossReason {
    public:
        // `seen`: true if this reason for a loss exists at this moment. For example, the player can lose gold for a valid reason
        // while a shop window is open.
        void update(bool seen, double now, bool worldLags);
        explicit operator bool() const { return isValid_; }

    private:
        double lastSeen_ = -1e9, lastCall_ = 0;
        bool isValid_ = false;
    };

    void updateLossReasons();
    void checkOrders();
    void checkPossessions();
    bool mayDecrease(const std::string& what, int from, int to);
    void checkWin();

    Environment& environment_;
    rt::Value memory_;
    LossReason paymentReason_, boosterUseReason_, levelStartReason_, saveChoiceReason_;
    int livesDue_ = 0; // number of started levels for which the game has not taken a life from the player yet
    bool wasStarting_ = false;
    std::string networkAtLevelStart_; // the social network to which the player was logged in when the last level started
    double now_ = 0, lastMapOkTime_ = 0, lastWinOkTime_ = 0, lastOrderOkTime_ = 0;
};

} // namespace monkey
