#pragma once

#include "runtime/data/Event.h"

#include <cstdint>

namespace hollyfen {

class ReminderPlan;

// When the player leaves the game, schedules reminders to come back. Cancels the reminders when the player returns.
class CorvidCoreMobile : public rt::CallbackOwner {
public:
    static constexpr int LOCALPUSH_LIFES = 310, LOCALPUSH_3DAYS = 200, LOCALPUSH_7DAYS = 100,
                         LOCALPUSH_LAST_WHEEL_TURN_TIME = 320, LOCALPUSH_QUEST_NEW = 210, LOCALPUSH_QUEST_DONE = 220,
                         LOCALPUSH_ACTION_FIRST_PURCHASE = 230, LOCALPUSH_VIP_EXPIRE = 330, LOCALPUSH_COINS_100 = 110;

    static CorvidCoreMobile& instance();

    void init();       // a second call does nothing
    void loadConfig(); // asks the server which notifications are allowed
    void initAFKLocalPushes();
    void cancelAFKLocalPushes();

private:
    void onNotificationOpened(rt::Event& event);
    void planWheelReminder(ReminderPlan& plan) const;
    void planQuestReminders(ReminderPlan& plan) const;
    void planPurchaseReminders(ReminderPlan& plan) const;
    // Plans a notification for `seconds` after the player leaves the game. If this
    // time is at night, plans it for the next morning.
    void addDaytimeReminder(ReminderPlan& plan, int id, std::int64_t seconds) const;
    void localPush(int id, std::int64_t seconds) const;
    bool isOn(int id) const;

    bool inited_ = false, enabled_ = false;
    std::int64_t minReminderDelay_ = 0; // minimum number of seconds between leaving the game and the first reminder
    rt::Value serverConfig_;
};

} // namespace hollyfen
