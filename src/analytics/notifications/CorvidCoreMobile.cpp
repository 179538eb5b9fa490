#include "analytics/notifications/CorvidCoreMobile.h"

#include "analytics/notifications/ReminderPlan.h"
#include "app/Display.h"
#include "app/Main.h"
#include "base/SharedManager.h"
#include "base/Timestamp.h"
#include "base/lang/LangManager.h"
#include "base/lang/TextKey.h"
#include "base/log/Log.h"
#include "data/SeedPacksList.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "quests/QuestItem.h"
#include "quests/QuestManager.h"
#include "runtime/data/Json.h"
#include "runtime/device/Device.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "shop/wheel/WheelOfFortuneManager.h"

#include <algorithm>
#include <optional>

namespace hollyfen {
namespace {

using ReminderPlanner = CorvidCoreMobile;

constexpr int shortReminderDelay = 3 * Timestamp::HOUR;
constexpr int minGoldForReminder = 100, daysBeforePurchaseReminder = 7;

struct NotificationKind {
    int id;
    const char* textKey;
    std::int64_t repeatSeconds = 0;
};
constexpr NotificationKind notificationKinds[] = {
    {ReminderPlanner::LOCALPUSH_LIFES, "localpush_lifes"_text},
    {ReminderPlanner::LOCALPUSH_3DAYS, "localpush_3days"_text},
    {ReminderPlanner::LOCALPUSH_7DAYS, "localpush_7days"_text},
    {ReminderPlanner::LOCALPUSH_LAST_WHEEL_TURN_TIME, "post_push_mob_1"_text, Timestamp::DAY},
    {ReminderPlanner::LOCALPUSH_QUEST_NEW, "post_push_mob_2"_text},
    {ReminderPlanner::LOCALPUSH_QUEST_DONE, "post_push_mob_3"_text},
    {ReminderPlanner::LOCALPUSH_ACTION_FIRST_PURCHASE, "post_push_mob_2"_text},
    {ReminderPlanner::LOCALPUSH_VIP_EXPIRE, "post_push_mob_3"_text},
    {ReminderPlanner::LOCALPUSH_COINS_100, "post_push_mob_4"_text}};

// The kinds of notifications that the player allows.
struct AllowedNotifications {
    bool lifeRemindersOn, wheelRemindersOn, questRemindersOn, purchaseRemindersOn, remindersOn;

    static AllowedNotifications fromSettings() {
        // Each setting is stored under the number of its row in PushSettingDialogMobile. There is no row for disabled quests.
        const auto isRowAllowed = [](int row) {
            const std::string key = "checkBox_" + std::to_string(row);
            const bool isSwitchedOff = SharedManager::getSetting(SharedManager::KEY_PUSH, key).boolean();
            return !isSwitchedOff;
        };
        const bool hasQuests = Connection::IS_QUESTS_ENABLE;
        const int rowAfterQuests = hasQuests ? 3 : 2;
        return {.lifeRemindersOn = isRowAllowed(0),
                .wheelRemindersOn = isRowAllowed(1),
                .questRemindersOn = hasQuests && isRowAllowed(2),
                .purchaseRemindersOn = isRowAllowed(rowAfterQuests),
                .remindersOn = isRowAllowed(rowAfterQuests + 1)};
    }
};

// Returns how long ago the player has used a free spin of the wheel of fortune. Empty: they have never used one.
std::optional<std::int64_t> findSecondsSinceFreeSpin() {
    const double now = rt::wallClock();
    const double lastSpin = WheelOfFortuneManager::getLastTurnTime() / 1000; // the current time if there was none
    const auto seconds = std::int64_t(now - lastSpin);
    return seconds > 0 ? std::optional(seconds) : std::nullopt;
}

} // namespace

CorvidCoreMobile& CorvidCoreMobile::instance() {
    static CorvidCoreMobile planner;
    return planner;
}

// Called when the game starts. Prepares the reminders: notifications that the device shows after the player has left the game.
void CorvidCoreMobile::init() {
    if (inited_) return;
    inited_ = true;

    // The player is back, so cancel the reminders from the last run. Then listen for taps on notifications. Catch all exceptions,
    // because the game must start even without notifications.
    try {
        rt::devices::Notifications& module = *rt::device().notifications;
        if (module.supported()) {
            module.cancelAll();
            module.on(rt::devices::Notifications::OPENED, this, &CorvidCoreMobile::onNotificationOpened);
            enabled_ = true; // allows initAFKLocalPushes() to plan reminders
        } else {
            Log::i("[CorvidCoreMobile] init :: This device shows no notifications");
        }
    } catch (const std::exception& failure) {
        Log::e("[CorvidCoreMobile] init ::", failure);
    }

    // Ask the server which notifications are allowed.
    if (NetworkChecker::isOnline()) loadConfig();
}

// Called when the game starts. Asks the server which notifications are allowed. Without an answer, all notifications are allowed.
void CorvidCoreMobile::loadConfig() {
    if (serverConfig_.exists() || Connection::LOCALPUSH_URL.empty()) return; // already loaded, or no server is set

    // When the answer arrives, store it. localPush() checks it before it plans a notification.
    rt::http().get(Connection::LOCALPUSH_URL, this, [this](const rt::HttpResult& result) {
        if (const auto list = result.ok ? rt::json::parse(result.body) : std::nullopt)
            serverConfig_ = *list;
        else
            Log::w("[CorvidCoreMobile] loadConfig :: Cannot load which notifications are allowed:",
                   result.ok ? "the response is not JSON" : result.error);
    });
}

// If the notification about full lives has brought the player back, the next reminder appears at least an hour after they leave.
void CorvidCoreMobile::onNotificationOpened(rt::Event& event) {
    if (event.data["message"].text() == LangManager::get("localpush_lifes")) minReminderDelay_ = Timestamp::HOUR;
}

void CorvidCoreMobile::cancelAFKLocalPushes() {
    if (enabled_) rt::device().notifications->cancelAll();
}

// Called when the player leaves the game. Plans the notifications that remind the player to come back. "AFK" means "away from
// keyboard".
void CorvidCoreMobile::initAFKLocalPushes() {
    // Stop if the device shows no notifications, or if the player has switched them off.
    const AllowedNotifications allowed = AllowedNotifications::fromSettings();
    if (!enabled_ || !allowed.remindersOn) return;

    // Plan a notification for the moment when all lives have refilled. Example: two lives are missing, and the next life comes in
    // 10 minutes. Each further life takes 25 minutes, so all lives have refilled in 35 minutes. This notification may also appear
    // at night.
    const User& player = Main::player;
    const int missingLives = player.max_life - player.life;
    if (allowed.lifeRemindersOn && missingLives > 0)
        localPush(LOCALPUSH_LIFES, (missingLives - 1) * User::DEFAULT_LIFE_REFILL_TIME + player.timeLeftForNewLife());

    // Collect all other reminders in a plan. The plan makes sure that no reminder appears at night, and that there are some hours
    // between two reminders.
    ReminderPlan plan;
    addDaytimeReminder(plan, LOCALPUSH_3DAYS, 3 * Timestamp::DAY);
    addDaytimeReminder(plan, LOCALPUSH_7DAYS, 7 * Timestamp::DAY);
    if (allowed.wheelRemindersOn) planWheelReminder(plan);
    if (allowed.questRemindersOn) planQuestReminders(plan);
    if (allowed.purchaseRemindersOn) planPurchaseReminders(plan);

    // Pass the planned reminders to the device, which shows them at the right time.
    for (const auto& [id, seconds] : plan.reminders()) localPush(id, seconds);
}

// Plans a reminder to spin the wheel of fortune, on which the player can win prizes. The player gets one free spin each day.
void CorvidCoreMobile::planWheelReminder(ReminderPlan& plan) const {
    if (!WheelOfFortuneManager::canShow()) return; // the player cannot use the wheel yet

    if (const std::optional<std::int64_t> secondsSinceFreeSpin = findSecondsSinceFreeSpin()) {
        // Remind the player when the next free spin is available, or on the next morning if this is at night.
        const std::int64_t secondsUntilFreeSpin = std::max<std::int64_t>(0, Timestamp::DAY - *secondsSinceFreeSpin);
        addDaytimeReminder(plan, LOCALPUSH_LAST_WHEEL_TURN_TIME, secondsUntilFreeSpin);
    } else {
        // The player has never used a free spin. Remind them tomorrow at the same time of day, unless this is at night.
        plan.add(LOCALPUSH_LAST_WHEEL_TURN_TIME, Timestamp::DAY);
    }
}

// Plans reminders about quests. A quest is a task for which the player gets a reward. There is one reminder for new quests, and
// one for finished quests.
void CorvidCoreMobile::planQuestReminders(ReminderPlan& plan) const {
    // In the main menu, the quests are not loaded. Use the two flags that were stored when the player left the map.
    bool isNew = QuestManager::isQuestNew, isDone = QuestManager::isQuestDone;

    // On all other screens, check the quests themselves.
    if (QuestManager::hasInstance() && !Display::isMenu()) {
        const QuestManager& quests = QuestManager::instance();
        isNew = quests.hasQuestState(QuestItem::STATE_NEW);
        isDone = quests.hasQuestState(QuestItem::STATE_DONE) || quests.hasQuestState(QuestItem::STATE_REWARD);
    }

    // Remind the player three hours after they have left the game, but not at night.
    if (isNew) addDaytimeReminder(plan, LOCALPUSH_QUEST_NEW, shortReminderDelay);
    if (isDone) addDaytimeReminder(plan, LOCALPUSH_QUEST_DONE, shortReminderDelay);
}

void CorvidCoreMobile::planPurchaseReminders(ReminderPlan& plan) const {
    if (SeedPacksList::needActionFirstPurchase() && Main::player.dayAfterRegister() > daysBeforePurchaseReminder)
        addDaytimeReminder(plan, LOCALPUSH_ACTION_FIRST_PURCHASE, shortReminderDelay);
    const std::string vip = std::to_string(ShopListItems::VIP_SUBSCRIPTION_NEW);
    if (UserBoosters::hasAmulet(vip) && UserBoosters::getAmuletTime(vip) > 0)
        addDaytimeReminder(plan, LOCALPUSH_VIP_EXPIRE, UserBoosters::getAmuletExpire(vip));
    if (Main::player.coins() > minGoldForReminder) addDaytimeReminder(plan, LOCALPUSH_COINS_100, 7 * Timestamp::DAY);
}

void CorvidCoreMobile::addDaytimeReminder(ReminderPlan& plan, int id, std::int64_t seconds) const {
    plan.add(id, plan.timeTrim(std::max(seconds, minReminderDelay_))); // timeTrim() moves a time at night to the next morning
}

void CorvidCoreMobile::localPush(int id, std::int64_t seconds) const {
    if (!isOn(id)) return; // the server has switched this notification off
    const NotificationKind& kind = *std::ranges::find(notificationKinds, id, &NotificationKind::id);
    rt::device().notifications->schedule(id, rt::wallClock() + double(seconds), LangManager::get("game_name"),
                                         LangManager::get(kind.textKey), double(kind.repeatSeconds));
}

// Returns true unless the server's configuration forbids this notification.
bool CorvidCoreMobile::isOn(int id) const {
    const rt::Value on = serverConfig_[std::to_string(id)]["on"];
    // Every text except the empty text means true, even "0".
    if (on.isText()) return !on.text().empty();
    return !on.isNull() && on.boolean(true);
}

} // namespace hollyfen
