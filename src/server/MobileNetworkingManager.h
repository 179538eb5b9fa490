#pragma once

#include "base/OwnedCall.h"
#include "server/SignType.h"
#include "server/services/GP.h"
#include "social/networks/LoginOutcome.h"

#include <memory>
#include <string>

namespace hollyfen {

// Which network the player is connected to, and how the game gets there: at its start, by a login, and when the connection comes
// back. Each network has a save of its own, so a switch is also a change of the player.
class MobileNetworkingManager {
public:
    static inline bool hasSwitched = false; // in this run, to another network
    static inline bool inited = false;
    static inline unsigned currLocSaveSign = SignType::NONE;
    static inline std::string AD_ID;                 // advertising id
    static inline std::string udid, adv_id, orvo_id; // of the device, the hashed advertising id, of the installation
    static inline std::string device_is_tablet = "0", device_name;
    static inline std::shared_ptr<GP> gameService; // none before the first attempt to sign in
    static inline std::string gs_uid, gsName = "LOC";
    static inline bool isConnectDimmed = false; // for a while after Facebook has shown something: as if he were logged in

    // -- MobileNetworkingManager.cpp: the start

    static void init(); // once, with the menu
    static void initGS(OwnedCall<> onDone = {});
    static void saveGSuid(const std::string& id = {}); // empty: that of `gameService`
    static void saveGSname();
    static void submitScore(int score);
    static void checkMoneyBack();
    static void saveSignType(unsigned level);
    static unsigned getSaveSignType();

    // -- MobileNetworkingManager_switch.cpp. A player stays on his network's save, without a login if need be, until he logs out
    // or the network itself ends his session. Nothing else that may go wrong says anything about him.

    static void goOfflineWithSoc(); // at the start: on the save of the last network, before anybody is asked
    static void tryToRestoreLastSession();
    static void connectTo(const std::string& network, bool showLoader = true, bool blockTouch = true); // "no" logs out
    static void goOffline();                                                                           // as the guest
    static bool isPlaying();    // on the screen of a level, also of one that is over, or of the mini-game
    static void userClean();    // an empty player, who owns and has passed nothing
    static void forgetPlayer(); // all that the game keeps of him beside his save: another one comes

private:
    static void initOrvoStat() {} // where our own statistics would be bound to a player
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

    static inline bool switching = false; // from the request for a network until its player is there
    // The owners of what the last login and the last switch still wait for: a newer one silences them.
    static inline std::unique_ptr<rt::Owner> login, step;
};

} // namespace hollyfen
