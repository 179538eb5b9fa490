#pragma once

#include "runtime/data/Value.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// The ways past a location that is locked: invite a friend, ask those who play, pay, or wait.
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
