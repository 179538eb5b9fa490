#pragma once

#include "base/OwnedCall.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Event.h"
#include "runtime/net/Http.h"

#include <string>
#include <vector>

namespace hollyfen {

// Checks every few seconds whether the game's server can be reached, by requesting one small file. If the result changes, the
// checker notifies the player and its listeners. If the connection is lost, it also cancels the queued requests.
class NetworkChecker : public rt::Dispatcher {
public:
    static constexpr const char* STATUS = "status"; // read the state with networkAvailable(false)
    static constexpr double FORCED_DELAY = 1000;    // milliseconds

    static NetworkChecker& getInstance();
    static void tellNoNetwork(); // shows the player that there is no connection
    // Shows the same message, and replaces the message "You are logged in" if it is still shown. Otherwise a player who sees a
    // beginner's save would think that all progress is lost.
    static void tellNoAccount();

    void setUrl(const std::string& address); // address of the small file; empty: there is no server
    // Returns the last known state. `showToast`: also tell the player if there is no connection.
    bool networkAvailable(bool showToast = true) const;
    // `forced`: STATUS is dispatched within FORCED_DELAY, even if nothing has changed.
    void startChecking(bool forced = false);
    // Calls back immediately with the last known state. If `forced`, it sends a new request instead and calls back with the
    // result within FORCED_DELAY. Another forced call restarts a running request. Then all callers get the new result, in the
    // order of their calls.
    void checkNetwork(OwnedCall<bool> callback, bool showToast = false, bool forced = false);
    // While the game is in the background, nobody is notified. On return, the checker reports a change and restarts a running
    // forced check.
    void activateHandler();
    void deactivateHandler();

private:
    NetworkChecker();
    double patience() const; // timeout of a forced check in ms; 0 if there is no server
    void onMonitor(bool reachable);
    void tellStatus();
    void askForced();
    void answerForced(bool reachable);

    struct Waiting {
        OwnedCall<bool> callback;
        bool showToast;
    };

    std::string pingUrl_;
    rt::Reachability monitor_;
    bool available_ = false, told_ = false, active_ = true;
    rt::TimerId deadline_ = 0; // for startChecking(true)

    std::vector<Waiting> waiting_; // callers of the running forced check
    rt::RequestId forcedRequest_ = 0;
    rt::TimerId forcedDeadline_ = 0;
};

} // namespace hollyfen
