#pragma once

#include "runtime/data/Value.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Offers the ways to open a locked location: invite a friend, ask friends who already play, pay, or wait.
class RoadBlockDialog : public SingleDialog<RoadBlockDialog> {
public:
    void initAndShow(const rt::Value& unlocks); // list of {level_id, who_unlock_user_id}: the friends who have helped
    void stopLockTimer() { rt::timers().cancel(countdown_); }

protected:
    std::string parseUIClass() const override;
    void fill() override;

private:
    void offerFriends();
    void offerPurchase();
    void startCountdown();
    void showTime();

    int helps_ = 0;
    int secondsLeft_ = 0;
    rt::TimerId countdown_ = 0;
};

} // namespace hollyfen
