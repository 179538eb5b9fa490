#include "server/services/GP.h"

#include "app/Main.h"
#include "assets/ServerConfig.h"
#include "base/SharedManager.h"
#include "base/lang/LangManager.h"
#include "base/lang/TextKey.h"
#include "base/log/Log.h"
#include "runtime/anim/Time.h"
#include "runtime/data/Json.h"
#include "runtime/gpu/Bitmap.h"
#include "runtime/layout/Layout.h"
#include "server/Connection.h"
#include "server/PlayerSave.h"
#include "server/services/GPGQuestContentDialog.h"
#include "server/services/OrvoGPGExtension.h"
#include "server/services/OrvoGPGExtensionEvent.h"
#include "social/mail/GiftContentDialog.h"
#include "social/mail/GiftManager.h"
#include "toolkit/windows/NotificationToaster.h"

#include <algorithm>

namespace hollyfen {
namespace {

using DeviceGameServices = OrvoGPGExtension;
using GameServicesEvent = OrvoGPGExtensionEvent;

// `requestLifetimeDays` is the number of days until a gift or a wish expires. With a wish, a player asks friends for a gift.
constexpr int achievementCount = 24, requestLifetimeDays = 1;
constexpr int iconSize = 190;

rt::Value gameServiceSettings() { return ServerConfig::settings()["game_services"]; }

// Returns `id`, which comes from the deployment's settings. If the settings contain no id, returns `name`.
std::string idOrDefault(const rt::Value& id, const std::string& name) { return id.text().empty() ? name : id.text(); }

// A request is a message from a friend: either a gift for the player, or a wish, with which the friend asks for a gift.
bool isGift(const rt::Value& request) { return request["type"].integer() == DeviceGameServices::REQUEST_TYPE_GIFT; }

// The player can accept only a few gifts per day. Returns the record with which the game counts them on a new day. `start`: the
// time when the day begins, in milliseconds.
rt::Value newGiftRecord(double start) { return rt::Value::record({{"date", start}, {"count", 0}}); }

// Called before the game uses the device's game services, for example to show the player's achievements. The game reaches these
// services through a module. Starts this module if it is not running yet. Returns false if the device has no game services.
bool initModuleIfSupported() {
    if (DeviceGameServices::isSupported() && !DeviceGameServices::isInited()) DeviceGameServices::init();
    return DeviceGameServices::isSupported();
}

// The player can accept only a few gifts from friends per day. Returns the record of the current day, which has two members:
// - `date`: the time when the day has begun, in milliseconds
// - `count`: the number of gifts that the player has accepted on this day
rt::Value giftRecordOfToday() {
    // Read the stored day.
    const double now = rt::wallClock() * 1000; // in milliseconds
    rt::Value day = SharedManager::getSetting(SharedManager::KEY_COOKIES, "free_gpg_gifts_count");
    const double start = day["date"].number();

    // If the day is over, start the next day, in which the player has accepted no gifts yet. The next day begins exactly 24 hours
    // after the previous one. Missed days are not skipped: each call moves on by only one day. So a player who comes back after
    // some days can accept the gifts of more than one day.
    const bool isFirstDay = !day.isRecord(), isOver = now - start >= GP::DAY_MS;
    if (isFirstDay)
        day = newGiftRecord(now);
    else if (isOver)
        day = newGiftRecord(start + GP::DAY_MS);

    // Store the day. The caller gets the stored record itself, not a copy.
    SharedManager::setSetting(SharedManager::KEY_COOKIES, "free_gpg_gifts_count", day);
    return day;
}

int giftsAcceptedToday() { return giftRecordOfToday()["count"].integer(); }

void addToAcceptedGiftCount(int count) {
    rt::Value day = giftRecordOfToday(); // the stored record itself, not a copy
    day.set("count", day["count"].integer() + count);
}

void addLives(int count) {
    Connection::uploadSaveWithNextCommand(); // otherwise the game server's next answer would remove the lives again
    const int lives = std::min(Connection::load()["user"]["life"].integer() + count, Main::player.max_life);
    Connection::parseResponse(rt::Value::record({{"user", rt::Value::record({{"life", lives}})}})); // stores and shows the lives
}

// Adds the lives, and shows them in a window.
void giveLivesFromFriends(int count) {
    const Connection::SaveTransaction together; // writes all changes to the disk at the end of this function
    addLives(count);
    const rt::Value gift = rt::Value::record({{"content", rt::Value::record({{"life", count}})}});
    constexpr bool isGameServiceGift = true;
    rt::make<GiftContentDialog>(gift, isGameServiceGift)->show();
}

void showWarning(const std::string& text) { NotificationToaster::getInstance().show(text, NotificationToaster::CROSS_MARK); }

} // namespace

GP::GP() : achievementsList_(gameServiceSettings()["achievements"]) {
    defaultLeaderboardId = idOrDefault(gameServiceSettings()["leaderboard"], "leaderboard");
}

bool GP::isSupported() const { return DeviceGameServices::isSupported(); }

// -- signing in

// Signs the player in to the device's game services, which offer achievements and gifts. Calls `onDone` when the sign-in has
// ended, even if it has failed. If no sign-in starts, `onDone` is not called.
void GP::signIn(OwnedCallback<> onDone) {
    if (startredConnecting || authenticated) return; // a sign-in is running, or the player is already signed in
    Log::i("[GPG] GP.init::", isSupported());
    if (!initModuleIfSupported()) return; // this device has no game services

    // Start the sign-in. When it has ended, the module sends one of the two events.
    onDone_ = std::move(onDone);
    startredConnecting = true; // no other sign-in can start now
    DeviceGameServices::addEventListener(GameServicesEvent::LOGIN_SUCCESS, this, &GP::onLoginSuccess);
    DeviceGameServices::addEventListener(GameServicesEvent::LOGIN_FAILED, this, &GP::onLoginFailed);
    DeviceGameServices::login();
}

void GP::endSignIn(bool success) {
    for (const char* const type : {GameServicesEvent::LOGIN_SUCCESS, GameServicesEvent::LOGIN_FAILED})
        DeviceGameServices::removeEventListener(type, this);
    startredConnecting = false;
    authenticated = success;
}

// Called when the player has signed in to the device's game services. Gets the player's name, gifts and quests from them.
void GP::onLoginSuccess() {
    endSignIn(true); // stores that the player is signed in
    playerId = DeviceGameServices::getPlayerID();
    playerName = DeviceGameServices::getPlayerDisplayName();

    // The player may have started the game from a friend's gift. This is only logged.
    if (const rt::Value request = DeviceGameServices::giftsGetLaunchedFromRequest(); request.exists())
        Log::i("[GPG] launched from a request:", rt::json::write(request));

    // Load the gifts from friends.
    DeviceGameServices::giftsGetAllRequestsFromServer();

    // The game services have their own quests, which count events in the game. Load these quests and the numbers of events. If a
    // quest brings a reward, onQuestRewarded() gives it to the player. All other events are only logged.
    DeviceGameServices::addEventListener(GameServicesEvent::QUEST_REWARDED, this, &GP::onQuestRewarded);
    for (const char* const type : {GameServicesEvent::QUEST_COMPLETED, GameServicesEvent::QUEST_REWARD_FAILED,
                                   GameServicesEvent::EVENTS_LOADED, GameServicesEvent::QUESTS_LOADED})
        DeviceGameServices::addEventListener(type, this, &GP::logEvent);
    DeviceGameServices::eventsGetAllFromServer();
    DeviceGameServices::questsGetAllFromServer("");

    // Tell the caller of signIn() that the sign-in has ended.
    Log::i("[GPG] player signed in – ready to use google games services!");
    Log::i("[GPG] gp_uid", playerId);
    std::exchange(onDone_, {})(); // calls `onDone_` and clears it
}

void GP::onLoginFailed(rt::Event& event) {
    endSignIn(false);
    Log::w("[GPG] something went wrong signing in. |", event.data);
    std::exchange(onDone_, {})();
}

void GP::signOut() {
    if (!authenticated) return;
    authenticated = false;
    DeviceGameServices::logout();
}

void GP::logEvent(rt::Event& event) { Log::i("[GPG]", event.type, event.data); }

// -- scores, achievements and quests

void GP::showLeaderboard(const std::string& id) {
    if (authenticated && initModuleIfSupported()) DeviceGameServices::showLeaderboard(id.empty() ? defaultLeaderboardId : id);
}

void GP::submitScore(int score, const std::string& id) {
    if (initModuleIfSupported()) DeviceGameServices::submitScore(id.empty() ? defaultLeaderboardId : id, score);
}

void GP::unlockAchievement(int number) {
    if (!authenticated || number < 1 || number > achievementCount) return;
    const std::string id = idOrDefault(achievementsList_[std::size_t(number - 1)], "achievement_" + std::to_string(number));
    DeviceGameServices::unlockAchievement(id);
    Log::i("[GPG] Unlocking achievement id", id);
}

void GP::showAchievements() {
    if (!authenticated) return;
    DeviceGameServices::showAchievements();
    Log::i("[GPG] Showing achievements...");
}

void GP::questsShow(const std::string& selector) {
    if (initModuleIfSupported()) DeviceGameServices::questsShow(selector);
}

void GP::incrementQuestData(const char* event, int amount) {
    if (!initModuleIfSupported()) return;
    const std::string id = idOrDefault(gameServiceSettings()["events"][std::string_view(event)], event);
    Log::i("INCREMENT", id, "|", amount);
    DeviceGameServices::eventSubmit(id, std::max(1, amount));
}

void GP::onQuestRewarded(rt::Event& event) {
    Log::i("[GPG] on QUEST_REWARDED : reward =", event.data);
    const int gold = DeviceGameServices::parseJson(event.data)["gold"].integer();
    if (gold <= 0 || gold > PlayerSave::MAX_GOLD) return;
    Connection::sendSeeds(gold);
    rt::make<GPGQuestContentDialog>(rt::Value::record({{"content", rt::Value::record({{"seeds", gold}})}}), true)->show();
}

// -- gifts and wishes

void GP::requestGift() { sendRequest(DeviceGameServices::REQUEST_TYPE_GIFT, "sample_gift_id_", "gpg_send_gift"_text); }
void GP::requestWish() { sendRequest(DeviceGameServices::REQUEST_TYPE_WISH, "sample_wish_id_", "ask_gift_from_friend"_text); }

// Sends a gift to friends, or asks them for a gift. Uses the game services of the device, which also manage achievements.
// - type: REQUEST_TYPE_GIFT to send a gift, REQUEST_TYPE_WISH to ask for one
// - textKey: key of the text that the friends see
void GP::sendRequest(int type, const char* payloadPrefix, const char* textKey) {
    if (!initModuleIfSupported()) return; // this device has no game services

    // The only possible gift is a life. It is free, in spite of the name `gift_to_buy`.
    const rt::Value life = GiftManager::instance().gift_to_buy;

    // The friend's device gets `payload` with the request, but the game does not read it there.
    const std::string payload = payloadPrefix + life["id"].text();
    const std::string description = LangManager::get(textKey);

    // Draw the icon that the friends see.
    rt::Bitmap icon(iconSize, iconSize);
    constexpr int frame = 0;
    if (const rt::LayoutPtr layout = rt::loadLayout(ICON_GIFT)) layout->draw(icon, frame);

    Log::i("[GPG] request ::", payload, requestLifetimeDays, description);
    DeviceGameServices::giftsSendRequest(type, payload, requestLifetimeDays, description, &icon);
}

void GP::giftsShowInbox() {
    if (!initModuleIfSupported()) return;
    DeviceGameServices::addEventListener(GameServicesEvent::REQUESTS_INBOX_OK, this, &GP::onGiftsChosen);
    DeviceGameServices::addEventListener(GameServicesEvent::REQUESTS_INBOX_CANCEL, this, &GP::onInboxClosed);
    DeviceGameServices::giftsGetAllRequestsFromServer();
    DeviceGameServices::giftsShowInbox();
}

void GP::onInboxClosed() {
    for (const char* const type : {GameServicesEvent::REQUESTS_INBOX_OK, GameServicesEvent::REQUESTS_INBOX_CANCEL})
        DeviceGameServices::removeEventListener(type, this);
}

// Friends can send the player gifts and wishes. A gift is a life. With a wish, a friend asks the player for a gift. Called when
// the player has chosen some of them in the inbox. Accepts the chosen gifts and wishes. Gifts above the daily limit or above the
// maximum number of lives stay in the inbox.
void GP::onGiftsChosen() {
    onInboxClosed(); // removes the listeners for the inbox

    const rt::Value chosen = DeviceGameServices::giftsGetInboxIntentResult();
    Log::i("[GPG] chosen in the inbox:", rt::json::write(chosen));
    if (chosen.items().empty()) return;

    // Collect the ids of all gifts and wishes that the player can accept. The two limits apply only to gifts.
    const int giftsLeftToday = FREE_GPG_GIFTS_COUNT - giftsAcceptedToday();
    const int missingLives = Main::player.max_life - Main::player.life;
    std::string acceptedIds;
    int acceptedGiftCount = 0;
    bool isDailyLimitReached = false, hasAllLives = false;
    for (const rt::Value& request : chosen.items()) {
        if (isGift(request) && acceptedGiftCount >= giftsLeftToday) {
            isDailyLimitReached = true;
        } else if (isGift(request) && acceptedGiftCount >= missingLives) {
            Log::i("GPG max life, no gift");
            hasAllLives = true;
        } else if (request["requestID"].exists()) {
            if (isGift(request)) ++acceptedGiftCount;
            acceptedIds += (acceptedIds.empty() ? "" : ",") + request["requestID"].text();
        }
    }

    // Tell the player why some gifts stay in the inbox.
    if (isDailyLimitReached) showWarning(LangManager::get("max_take_gift_gpg"));
    if (hasAllLives) showWarning(LangManager::get("cant_get_gift"));

    // Accept the gifts and wishes. After that, onGiftsAccepted() gives the lives to the player.
    addToAcceptedGiftCount(acceptedGiftCount);
    if (!acceptedIds.empty()) giftsAcceptRequests(acceptedIds);
}

void GP::giftsAcceptRequests(const std::string& ids) {
    if (!initModuleIfSupported()) return;
    Log::i("[GPG] :: Gift :: on giftsAcceptRequests :", ids);
    DeviceGameServices::addEventListener(GameServicesEvent::REQUESTS_APPLIED, this, &GP::onGiftsAccepted);
    Log::i("[GPG] :: Gift :: result", DeviceGameServices::giftsAcceptRequests(ids));
}

// Called when the device's game services have accepted what the player has chosen in the inbox. Each gift from a friend is a
// life. The player can also accept wishes, with which friends ask for a gift, but these bring no lives.
void GP::onGiftsAccepted(rt::Event& event) {
    DeviceGameServices::removeEventListener(GameServicesEvent::REQUESTS_APPLIED, this);
    const rt::Value giftsAndWishes = DeviceGameServices::parseJson(event.data);
    const int lives = int(std::ranges::count_if(giftsAndWishes.items(), isGift));
    Log::i("LIFE", lives);
    if (lives > 0) giveLivesFromFriends(lives);
}

} // namespace hollyfen
