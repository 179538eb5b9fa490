#pragma once

#include "server/SignType.h"
#include "server/services/GP.h"
#include "social/networks/LoginOutcome.h"

#include <memory>
#include <string>

namespace hollyfen {

// Logs the player in to a social network. Each social network has its own save, so the player's progress changes with the social
// network.
class MobileNetworkingManager {
public:
    // True if the player has logged in to another social network, or has logged out, since the game was started.
    static inline bool hasSwitchedNetwork = false;
    static inline bool isInitialized = false;
    static inline unsigned currLocSaveSign = SignType::NONE; // see `hasEverLoggedIn`
    static inline std::string AD_ID;                         // the device's advertising id
    static inline std::string udid, adv_id, orvo_id; // id of the device, hash of the advertising id, id of the installation
    static inline std::string device_is_tablet = "0", device_name;
    static inline std::shared_ptr<GP> gameService; // null before the first attempt to sign in
    static inline std::string gs_uid, gsName = "LOC";
    // True for some seconds after a Facebook login or dialog has ended, so that the player does not start a second login.
    static inline bool isConnectButtonDimmed = false;

    // -- MobileNetworkingManager.cpp: the start of the game

    static void init();   // called once, when the menu opens
    static void initGS(); // signs the player in to the device's game services, unless this was already tried
    static void saveGSuid(const std::string& id = {}); // if `id` is empty, stores the player's id from `gameService`
    static void saveGSname();
    static void submitScore(int score);
    static void checkMoneyBack();
    // Returns true if the player has ever logged in to a social network on this device.
    static bool hasEverLoggedIn() { return currLocSaveSign == SignType::UID; }
    static void saveSignType(unsigned signType);
    static unsigned getSaveSignType();

    // -- MobileNetworkingManager_switch.cpp: logins
    //
    // If a login fails, the player keeps the current save. The player becomes a guest only after a logout, or when the session
    // ends.

    // Called at the start of the game, before any request is sent. If the player was logged in to a social network when the game
    // was last closed, opens the player's save for this network.
    static void goOfflineWithSoc();
    static void tryToRestoreLastSession();
    // Logs the player in to the social network. If `network` is "no", logs the player out. `showLoader`: shows the spinner until
    // this has ended. `blockTouch`: until then, the player cannot tap anything.
    static void connectTo(const std::string& network, bool showLoader = true, bool blockTouch = true);
    static void goOffline(); // logs the player out; the player continues as a guest
    static bool isPlaying(); // true on the screen of a level or of the mini-game, even after the end of the level
    static void userClean(); // resets the player in memory: no boosters, no passed levels
    // Deletes all data about the player that is stored outside the save. Must be called before another player's save is loaded.
    static void forgetPlayer();

private:
    static void initOrvoStat() {} // does nothing, because our own statistics are switched off
    static void initAPIs();
    static void stopWaitingForNetwork();
    static void readDeviceIds();
    static void startStatistics();
    static void signInToGameServices();
    // Called when the sign-in to the device's game services has ended or is not possible. Hides the spinner. The first call also
    // continues the start of the game.
    static void hideSpinnerAndContinueStart() { checkConnectionType(); }
    static void checkConnectionType(); // in spite of its name, this function does not check the connection
    static void finishGameStart();
    static void sendFirstRequestsOfGuest();
    static void reportStartAndGetOffers();
    static void ktAppStart();
    static void updateAmuletTimes(); // updates the remaining time of the player's amulets

    static void loadLoginHistory(); // from now on, `hasEverLoggedIn` returns the right value
    // If the player uses a social network at the moment, `hasEverLoggedIn` returns true from now on, even after a logout.
    static void updateLoginHistory();

    static void restoreSession(const std::string& network);
    static void logInIfOnline(const std::string& network);
    static void tryToLogIn(const std::string& network);
    static void logIn(const std::string& network);
    static void openLoginPage(const std::string& network);
    static void onLoginEnded(const std::string& network, LoginOutcome outcome);
    static void onNewNetworkLoginEnded(const std::string& network, LoginOutcome outcome);
    static void postponeLogin();
    static void continueSession(const std::string& network);
    static void showLoginToast(const std::string& network);
    static void onNewNetworkLoginFailed(LoginOutcome outcome);
    static void onSessionNotRestored(LoginOutcome outcome);
    static void retryLoginLater();
    static void logInToNetworkAgain(); // does nothing for a guest, or if a login is already running
    static void enableLoginAfterOutages();
    static void storeLastNetwork(const std::string& network); // stores the social network for the next start
    static void onNetworkSwitchDone(const std::string& network, const rt::Value& startParams = {});
    static void switchToSaveOfNetwork(const std::string& network);
    static void endPreviousSession();
    static void loadPlayer(const rt::Value& startParams, void (*nextStep)());
    static void loadProfileAndFriends(const rt::Value& startParams, void (*nextStep)());
    static void loadMissingFriendsLater();
    static void onSessionRestored();
    static void onSocApiInited();
    static void loadProgress();
    static void logInToGameServer();
    static void listenForLoginEnd();
    static void restartSpinner();
    static void showSpinnerLonger();
    static void continueWithCurrentSave();
    static bool isOtherLoginRunning(const std::string& networkBefore);
    static void unlockGame();

    // True while the player must wait for the end of a login. False while a login is running in the background.
    static inline bool isPlayerWaiting = false;
    // `runningLogin` owns the callbacks of the running login to a social network; null: no such login is running.
    // `loadingCallbackOwner` owns the callbacks that load the player's data after the login. Replacing an owner cancels its
    // pending callbacks.
    static inline std::unique_ptr<rt::CallbackOwner> runningLogin, loadingCallbackOwner;
};

} // namespace hollyfen
