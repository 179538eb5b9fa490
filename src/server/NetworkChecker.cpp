#include "server/NetworkChecker.h"

#include "base/NetworkEvent.h"
#include "base/lang/LangManager.h"
#include "base/lang/TextKey.h"
#include "base/log/Log.h"
#include "runtime/data/Guard.h"
#include "server/ServerLoader.h"
#include "toolkit/Root3d.h"
#include "toolkit/windows/NotificationToaster.h"

#include <algorithm>

namespace hollyfen {
namespace {

constexpr double pingInterval = 5000; // milliseconds

void showMessage(const char* textKey, const char* mark,
                 NotificationToaster::IfBusy ifBusy = NotificationToaster::IfBusy::KeepOld) {
    if (!Root3d::instance) return; // there is no stage yet that could show the message
    rt::runGuarded("toast",
                   [&] { NotificationToaster::getInstance().show(LangManager::getText(textKey), mark, ifBusy, textKey); });
}

} // namespace

NetworkChecker& NetworkChecker::getInstance() {
    // The checker is never destroyed, because its destructor would use the timers, which are destroyed earlier.
    static NetworkChecker& checker = *new NetworkChecker;
    return checker;
}

void NetworkChecker::showNoNetwork() { showMessage("no_conn_label"_text, NotificationToaster::CROSS_MARK); }
void NetworkChecker::showAccountNotLoaded() {
    showMessage("no_conn_label"_text, NotificationToaster::CROSS_MARK, NotificationToaster::IfBusy::Replace);
}

NetworkChecker::NetworkChecker() : periodicPing_({}, pingInterval, [this](bool reachable) { onConnectionChecked(reachable); }) {
    periodicPing_.setIdleTimeout(pingInterval); // if the answer takes longer, the server is treated as unreachable
}

void NetworkChecker::setPingUrl(const std::string& address) {
    if (address.empty()) Log::i("[NetworkChecker] The game stays offline, because the setting \"internet\" is empty");
    pingUrl_ = address;
    startChecking();
}

double NetworkChecker::pingTimeout() const { return pingUrl_.empty() ? 0 : FORCED_DELAY; }

bool NetworkChecker::networkAvailable(bool showToast) const {
    if (!isAvailable_ && showToast) showNoNetwork();
    return isAvailable_;
}

// Starts to check the internet connection every few seconds. To do so, the game requests the address `pingUrl_`.
//
// When the connection is lost or restored, the game sends the event STATUS. If `forced` is true, it also sends STATUS within a
// second, even if nothing has changed. The start of the game waits for this event.
void NetworkChecker::startChecking(bool forced) {
    const bool hasServer = !pingUrl_.empty();
    if (hasServer) {
        periodicPing_.setUrl(pingUrl_);
        periodicPing_.start(); // sends the requests
    } else {
        // Without a server, the game stays offline.
        periodicPing_.stop();
        onConnectionChecked(/*reachable=*/false);
    }
    if (forced) reportStatusSoon();
}

// Dispatches the event STATUS within a second, unless the connection changes earlier: `reportStatus` then cancels the timer.
void NetworkChecker::reportStatusSoon() {
    rt::timers().cancel(statusReportTimer_);
    statusReportTimer_ = rt::timers().afterMilliseconds(pingTimeout(), this, [this] {
        Log::w("[NetworkChecker] notifyURLMonitorStatus :: Ping timeout!");
        reportStatus();
    });
}

void NetworkChecker::onConnectionChecked(bool reachable) {
    if (reachable == isAvailable_) return;
    isAvailable_ = reachable;
    if (isInForeground_) reportStatus();
}

// Called when the internet connection was lost or restored. Tells the player and the rest of the game.
void NetworkChecker::reportStatus() {
    rt::timers().cancel(statusReportTimer_); // this timer would call the function again

    // Remember what was reported. If the connection changes while the game is in the background, the game reports this later.
    wasAvailableAtLastReport_ = isAvailable_;
    Log::i("[NetworkChecker] network available ::", isAvailable_);

    // Show a message to the player. If the connection is lost, also cancel all requests to the servers.
    if (isAvailable_) {
        showMessage("yes_conn_label"_text, NotificationToaster::CHECK_MARK);
    } else {
        if (!pingUrl_.empty()) showNoNetwork(); // show no message if the game has no server
        ServerLoader::getInstance().cancelCurrentLoad();
    }

    // Tell the rest of the game. For example, the game logs the player in again when the connection is back.
    dispatch(STATUS);
}

void NetworkChecker::activateHandler() {
    isInForeground_ = true;
    if (isAvailable_ != wasAvailableAtLastReport_) reportStatus();
    if (!waitingCallers_.empty()) sendPing();
}

// Called when the game goes to the background. Stops the timeout of `checkNetwork`, because the device may sleep now. No answer
// can arrive during this time, but the timeout would still expire.
void NetworkChecker::deactivateHandler() {
    isInForeground_ = false;
    rt::timers().cancel(pingTimeoutTimer_);
}

void NetworkChecker::checkNetwork(OwnedCallback<bool> callback, bool showToast, bool forced) {
    dispatch(NetworkEvent::STARTED_NET_CKECKING);
    if (!forced) return callback(networkAvailable(showToast));

    waitingCallers_.push_back({std::move(callback), showToast});
    sendPing();
}

void NetworkChecker::sendPing() {
    rt::http().cancel(pingRequest_);
    if (!pingUrl_.empty())
        pingRequest_ = rt::http().get(pingUrl_, this, [this](const rt::HttpResult& result) { reportPingResult(result.ok); });
    rt::timers().cancel(pingTimeoutTimer_);
    pingTimeoutTimer_ = rt::timers().afterMilliseconds(pingTimeout(), this, [this] { reportPingResult(false); });
}

void NetworkChecker::reportPingResult(bool reachable) {
    rt::http().cancel(pingRequest_);
    rt::timers().cancel(pingTimeoutTimer_);
    const std::vector<WaitingCaller> waiting = std::exchange(waitingCallers_, {}); // a callback may start a new check
    if (!reachable && std::ranges::any_of(waiting, &WaitingCaller::wantsToast)) showNoNetwork();
    for (const WaitingCaller& each : waiting) rt::runGuarded("network check", [&] { each.callback(reachable); });
}

} // namespace hollyfen
