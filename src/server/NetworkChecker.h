#pragma once

#include "base/OwnedCallback.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Event.h"
#include "runtime/net/Http.h"

#include <string>
#include <vector>

namespace hollyfen {

// Checks every few seconds whether the game's server can be reached. When the connection is lost or restored, shows a message to
// the player and dispatches STATUS. A lost connection also cancels the queue of `ServerLoader`.
class NetworkChecker : public rt::EventDispatcher {
public:
    // Dispatched when the connection is lost or restored, and after startChecking(true). To get the new status, call isOnline().
    static constexpr const char* STATUS = "status";
    // If `startChecking` or `checkNetwork` is called with `forced` = true, the game waits at most this many milliseconds for the
    // server's response.
    static constexpr double FORCED_DELAY = 1000;

    static NetworkChecker& getInstance();
    // Returns true if the server could be reached at the last regular check.
    static bool isOnline() { return getInstance().networkAvailable(false); }
    static void showNoNetwork(); // shows the message that there is no internet connection
    // Must be called if the account's progress could not be loaded. Like `showNoNetwork`, but replaces a message that is still on
    // the screen.
    static void showAccountNotLoaded();

    // Sets the address of a small file that is requested to check the connection. If `address` is empty, the game stays offline.
    void setPingUrl(const std::string& address);
    // Like `isOnline`. If the result is false and `showToast` is true, also tells the player that there is no connection.
    bool networkAvailable(bool showToast = true) const;
    // If `forced` is true, STATUS is dispatched within FORCED_DELAY, even if the connection has not changed.
    void startChecking(bool forced = false);
    // Calls `callback` with the result of the last regular check. If `forced` is true, checks the connection again first, and
    // calls `callback` with the new result.
    void checkNetwork(OwnedCallback<bool> callback, bool showToast = false, bool forced = false);
    // Must be called when the game returns to the foreground (`activateHandler`) or goes to the background (`deactivateHandler`).
    // If the connection is lost or restored while the game is in the background, the game shows the message and sends the event
    // STATUS only when it returns to the foreground.
    void activateHandler();
    void deactivateHandler();

private:
    NetworkChecker();
    // Returns how many milliseconds `startChecking` and `checkNetwork` wait for the server's response if their parameter `forced`
    // is true. 0: no server address is set.
    double pingTimeout() const;
    void onConnectionChecked(bool reachable);
    void reportStatusSoon();
    void reportStatus();
    void sendPing();
    void reportPingResult(bool reachable);

    struct WaitingCaller {
        OwnedCallback<bool> callback;
        bool wantsToast;
    };

    std::string pingUrl_;
    rt::ReachabilityMonitor periodicPing_;
    bool isAvailable_ = false, wasAvailableAtLastReport_ = false, isInForeground_ = true;
    // Started by `startChecking` if `forced` is true. When this timer ends, STATUS is dispatched even if the connection has not
    // changed.
    rt::TimerId statusReportTimer_ = 0;

    // Callers of checkNetwork() with `forced` = true that have not received a result yet.
    std::vector<WaitingCaller> waitingCallers_;
    rt::RequestId pingRequest_ = 0;
    rt::TimerId pingTimeoutTimer_ = 0;
};

} // namespace hollyfen
