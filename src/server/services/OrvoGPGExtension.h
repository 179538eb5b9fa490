#pragma once

#include "runtime/data/Event.h"

#include <string>

namespace rt {
class Bitmap;
}

namespace hollyfen {

// The interface to the module for the device's game services. Most functions throw an exception before `init`, and on devices
// without this module. Results are reported later, as an OrvoGPGExtensionEvent.
//
// Rules for the module:
// - It must answer each `login` with LOGIN_SUCCESS or LOGIN_FAILED. The menu and the first upload of a guest's save wait for this
//   event.
// - If the player signs out while the game is running, the module's own screens must ask the player to sign in again.
//
// Apart from the login events, the game reacts only to ADVERTISING_ID_LOADED, REQUESTS_INBOX_OK, REQUESTS_INBOX_CANCEL,
// REQUESTS_APPLIED and QUEST_REWARDED.
class OrvoGPGExtension {
public:
    static constexpr const char* EXTENSION_ID = "com.orvolab.googlegamesextension.OrvoGPGExtension";
    static constexpr int LOGIN_RETVAL_ALREADY_LOGGING_IN = 0, LOGIN_RETVAL_OK = 1, LOGIN_RETVAL_IS_LOGGED_IN = -1;
    static constexpr int REQUEST_TYPE_GIFT = 1, REQUEST_TYPE_WISH = 2;
    static constexpr int STATE_UPCOMING = 1, STATE_OPEN = 2, STATE_ACCEPTED = 3, STATE_COMPLETED = 4, STATE_EXPIRED = 5,
                         STATE_FAILED = 6;
    static constexpr int SELECT_UPCOMING = 1, SELECT_OPEN = 2, SELECT_ACCEPTED = 3, SELECT_COMPLETED = 4, SELECT_EXPIRED = 5,
                         SELECT_FAILED = 6, SELECT_COMPLETED_UNCLAIMED = 101, SELECT_ENDING_SOON = 102,
                         SELECT_RECENTLY_FAILED = 103;
    static constexpr int MILESTONE_STATE_NOT_STARTED = 1, MILESTONE_STATE_NOT_COMPLETED = 2,
                         MILESTONE_STATE_COMPLETED_NOT_CLAIMED = 3, MILESTONE_STATE_CLAIMED = 4;

    OrvoGPGExtension() = delete;

    static bool isSupported();
    static bool isInited();
    static bool isConnected();
    static void init(); // must be called only once

    template <class Owner, class Listener>
    static void addEventListener(const char* type, Owner* owner, Listener listener) {
        dispatcher().on(type, owner, listener);
    }
    static void removeEventListener(const char* type, rt::CallbackOwner* owner) { dispatcher().off(type, owner); }
    // Parses the JSON text that the module has sent with an event or returned from call(). Returns an empty `rt::Value` if the
    // text is not valid JSON.
    static rt::Value parseJson(const rt::Value& json);

    static void loadAdvertisingID() { call("loadAdvertisingID"); }
    static int login() { return call("login").integer(); }
    static int logout() { return call("logout").integer(); }
    static std::string getPlayerID() { return call("getPlayerId").text(); }
    static std::string getPlayerDisplayName() { return call("getDisplayName").text(); }
    static std::string getPlayerAvatarURIHires() { return call("getPlayerAvatarURIHires").text(); }
    static std::string getPlayerAvatarURIIcon() { return call("getPlayerAvatarURIIcon").text(); }

    static void showLeaderboard(const std::string& id) { call("showLeaderboard", {id}); }
    static void submitScore(const std::string& id, int score) { call("submitScore", {id, score}); }
    static void showAchievements() { call("showAchievements"); }
    static void unlockAchievement(const std::string& id) { call("unlockAchievement", {id, 0}); }
    static void incrementAchievement(const std::string& id, int steps);

    // Functions for gifts, and for wishes. With a wish, a player asks friends for a gift.
    static void giftsGetAllRequestsFromServer() { call("giftsGetAllRequestsFromServer"); }
    static rt::Value giftsGetAllRequests() { return parseJson(call("giftsGetAllRequests")); }
    static rt::Value giftsGetInboxRequests() { return parseJson(call("giftsGetInboxRequests")); }
    static rt::Value giftsGetOutboxRequests() { return parseJson(call("giftsGetOutboxRequests")); }
    static void giftsSendRequest(int type, const std::string& payload, int lifetimeDays, const std::string& description,
                                 const rt::Bitmap* icon);
    static void giftsShowInbox() { call("giftsShowInbox"); }
    static rt::Value giftsGetLaunchedFromRequest() { return parseJson(call("giftsGetLaunchedFromRequest")); }
    static rt::Value giftsGetInboxIntentResult() { return parseJson(call("giftsGetInboxIntentResult")); }
    // `ids`: the ids of gifts and wishes, separated by commas.
    static int giftsAcceptRequests(const std::string& ids) { return call("giftsAcceptRequests", {ids}).integer(); }
    static int giftsDismissRequests(const std::string& ids) { return call("giftsDismissRequests", {ids}).integer(); }

    // Functions for the event counters of the game services, and for the quests that are based on these counters.
    static void eventsGetAllFromServer() { call("eventsGetAllFromServer"); }
    static rt::Value eventsGetAll() { return parseJson(call("eventsGetAll")); }
    static void eventSubmit(const std::string& id, int amount = 1);
    static void questsGetAllFromServer(const std::string& selectors) { call("questsGetAllFromServer", {selectors}); }
    static rt::Value questsGetAll() { return parseJson(call("questsGetAll")); }
    static void questsShow(const std::string& selectors) { call("questsShow", {selectors}); }
    static void questAccept(const std::string& id) { call("questAccept", {id}); }
    static void questClaimReward(const std::string& id, const std::string& milestone) {
        call("questClaimReward", {id, milestone});
    }

private:
    static rt::EventDispatcher& dispatcher();
    static rt::Value call(const char* function, std::initializer_list<rt::Value> arguments = {});
};

} // namespace hollyfen
