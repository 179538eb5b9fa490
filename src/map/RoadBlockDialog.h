#pragma once

#include "runtime/data/Value.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// The window about a locked location. The player can open the location with the help of friends or with gold, or wait.
class RoadBlockDialog : public SingletonDialog<RoadBlockDialog> {
public:
    // `unlocks` contains a record {level_id, who_unlock_user_id} for each friend who has helped to open the location.
    void initAndShow(const rt::Value& unlocks);
    void stopLockTimer() { rt::timers().cancel(countdownTimer_); }

protected:
    std::string parseUIClass() const override;
    void fillLayout() override;

private:
    void showAskFriendsOption();
    void showPurchaseOption();
    void startCountdown();
    void showTimeLeft();

    int helperCount_ = 0;
    int secondsLeft_ = 0; // shown in the countdown
    rt::TimerId countdownTimer_ = 0;
};

} // namespace hollyfen
