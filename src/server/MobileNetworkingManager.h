#pragma once

#include "base/OwnedCall.h"
#include "server/SignType.h"
#include "server/services/GP.h"

#include <memory>
#include <string>

namespace hollyfen {

// Which network the player is connected to, and how the game gets there: at its start, by a login, and when the connection comes
// back. Each network has a save of its own, so a switch is also a change of the player.
class MobileNetworkingManager {
public:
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
    static std::string getSocNetCon(); // the network of the last switch
    static bool hasSocNetCon();
    static void saveSocNetCon(const std::string& network);

    // -- MobileNetworkingManager_switch.cpp

    static void connectTo(const std::string& network, bool showLoader = true, bool blockTouch = true); // "no" logs out
    static void tryToRestoreLastSession(bool success = true);
    static void goOffline();        // as the guest
    static void goOfflineWithSoc(); // on the save of the last network, without a login
    static void userClean();        // an empty player, who owns and has passed nothing

private:
    static void initOrvoStat() {} // where our own statistics would be bound to a player
    static void initAPIs();
    static void stopWaitingForNetwork();
    static void checkConnectionType();
    static void ktAppStart();
    static bool isPlaying(); // a level or the mini-game, which no spinner may cover

    static void logIn(const std::string& network);
    static void rememberNetwork(const std::string& network); // for the next start
    static void restoreWhenOnline();
    static void onNetworkSwitchDone(const std::string& network, const rt::Value& startParams = {});
    static void enterNetwork(const std::string& network);
    static void stayOnNetwork(const rt::Value& startParams, bool newAdapter);
    static void onSocApiInited();
    static void onUpgradeChecked();
    static void showProgress();
    static void unlockGame();
    static rt::Owner* beginStep();

    // -- MobileNetworkingManager_facebook.cpp

    static void doFBConnect();
    static void onFBConnected(bool success);
    static void requestMe(int triesLeft);

    static inline bool switching = false; // from the request for a network until its player is there
    // The owners of what the last login and the last switch still wait for: a newer one silences them.
    static inline std::unique_ptr<rt::Owner> login, step;
};

} // namespace hollyfen
