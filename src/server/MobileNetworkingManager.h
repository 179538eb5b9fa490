#pragma once

#include "base/OwnedCall.h"
#include "server/SignType.h"
#include "server/services/GP.h"
#include "social/networks/LoginOutcome.h"

#include <memory>
#include <string>

namespace hollyfen {

// Connects the player to a social network: when the game starts, after a login, and when the internet connection comes back. Each
// network has its own save, so switching the network also switches the player.
class MobileNetworkingManager {
public:
    static inline bool hasSwitched = false; // true after a switch to another network in this run
    static inline bool inited = false;
    static inline unsigned currLocSaveSign = SignType::NONE;
    static inline std::string AD_ID;                 // advertising id
    static inline std::string udid, adv_id, orvo_id; // device id, hashed advertising id, installation id
    static inline std::string device_is_tablet = "0", device_name;
    static inline std::shared_ptr<GP> gameService; // null before the first sign-in attempt
    static inline std::string gs_uid, gsName = "LOC";
    // True for some seconds after a Facebook login or a Facebook dialog has ended. The login button then looks as if the player
    // were logged in, to prevent a second login.
    static inline bool isConnectDimmed = false;

    // -- MobileNetworkingManager.cpp: the start

    static void init(); // called once, when the menu opens
    static void initGS(OwnedCall<> onDone = {});
    static void saveGSuid(const std::string& id = {}); // empty: use the id of `gameService`
    static void saveGSname();
    static void submitScore(int score);
    static void checkMoneyBack();
    static void saveSignType(unsigned level);
    static unsigned getSaveSignType();

    // -- MobileNetworkingManager_switch.cpp. The player keeps playing on the save of their network, even without a valid login,
    // until they log out or the network itself ends the session. Other errors never log the player out.

    // At the start of the game: opens the save of the network that the player used last, before any request is sent.
    static void goOfflineWithSoc();
    static void tryToRestoreLastSession();
    static void connectTo(const std::string& network, bool showLoader = true, bool blockTouch = true); // "no" logs out
    static void goOffline();                                                                           // continues as the guest
    static bool isPlaying();    // true on the screen of a level, even a finished one, or of the mini-game
    static void userClean();    // resets the player in memory: no items, no passed levels
    static void forgetPlayer(); // clears everything kept outside the save, before another player is loaded

private:
    static void initOrvoStat() {} // would start our own statistics for the player
    static void initAPIs();
    static void stopWaitingForNetwork();
    static void checkConnectionType();
    static void ktAppStart();

    static void logIn(const std::string& network);
    static void onLoginEnded(const std::string& network, LoginOutcome outcome);
    static void askAgainLater();
    static void restoreWhenOnline();
    static void rememberNetwork(const std::string& network); // for the next start
    static void onNetworkSwitchDone(const std::string& network, const rt::Value& startParams = {});
    static void enterNetwork(const std::string& network);
    static void openNetwork(const rt::Value& startParams, void (*then)());
    static void onSessionRestored();
    static void onSocApiInited();
    static void onUpgradeChecked();
    static void showProgress();
    static void keepProgress();
    static void stay();
    static void unlockGame();
    static rt::Owner* beginStep();

    static inline bool switching = false; // true from the call of `connectTo` until the player has loaded or the login has failed
    // Owners of the callbacks for the last login and the last switch. Replacing an owner cancels its pending callbacks.
    static inline std::unique_ptr<rt::Owner> login, step;
};

} // namespace hollyfen
