#pragma once

#include "base/OwnedCall.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Event.h"
#include "runtime/net/Http.h"

#include <string>
#include <vector>

namespace hollyfen {

// Whether the game's server can be reached. It asks for one small file every few seconds, tells the player and its listeners when
// that changes, and gives up the waiting requests when the network goes.
class NetworkChecker : public rt::Dispatcher {
public:
    static constexpr const char* STATUS = "status"; // read the state with networkAvailable(false)
    static constexpr double FORCED_DELAY = 1000;    // milliseconds

    static NetworkChecker& getInstance();
    static void tellNoNetwork(); // to the player, who waits for a server in vain
    static void tellNoAccount(); // the same in place of "You are logged in": he sees a beginner, and would think that all is lost

    void setUrl(const std::string& address);            // of the small file; empty: there is no server
    bool networkAvailable(bool showToast = true) const; // the last known state; true: the player is told when there is no network
    void startChecking(bool forced = false);            // forced: a status follows within FORCED_DELAY, whatever the network does
    // Calls back with the last known state at once, or when forced with that of a new request within FORCED_DELAY. Who asks while
    // such a request runs makes it start anew, and all that wait get its result, in their order.
    void checkNetwork(OwnedCall<bool> callback, bool showToast = false, bool forced = false);
    // In the background nobody is told. What has changed meanwhile is told on return, and a request that still runs starts anew.
    void activateHandler();
    void deactivateHandler();

private:
    NetworkChecker();
    double patience() const; // of a forced check, in milliseconds: none where there is no server to answer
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
    rt::TimerId deadline_ = 0; // of a forced start

    std::vector<Waiting> waiting_; // for the forced check
    rt::RequestId forcedRequest_ = 0;
    rt::TimerId forcedDeadline_ = 0;
};

} // namespace hollyfen
