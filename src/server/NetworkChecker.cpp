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

void toast(const char* text, const char* mark, bool force = false) {
    if (!Root3d::instance) return; // there is no stage yet that could show the message
    rt::guarded("toast", [&] { NotificationToaster::getInstance().show(LangManager::getText(text), mark, force, text); });
}

} // namespace

NetworkChecker& NetworkChecker::getInstance() {
    // The checker is never destroyed, because its destructor would use the timers, which are destroyed earlier.
    static NetworkChecker& checker = *new NetworkChecker;
    return checker;
}

void NetworkChecker::showNoNetwork() { toast("no_conn_label"_text, NotificationToaster::CROSS_MARK); }
void NetworkChecker::showNoAccount() { toast("no_conn_label"_text, NotificationToaster::CROSS_MARK, true); }

NetworkChecker::NetworkChecker() : monitor_({}, pingInterval, [this](bool reachable) { onMonitor(reachable); }) {
    monitor_.setIdleTimeout(pingInterval); // if the answer takes longer, the server is treated as unreachable
}

void NetworkChecker::setUrl(const std::string& address) {
    if (address.empty()) Log::i("[NetworkChecker] The game stays offline, because the setting \"internet\" is empty");
    pingUrl_ = address;
    startChecking();
}

double NetworkChecker::timeout() const { return pingUrl_.empty() ? 0 : FORCED_DELAY; }

bool NetworkChecker::networkAvailable(bool showToast) const {
    if (!available_ && showToast) showNoNetwork();
    return available_;
}

void NetworkChecker::startChecking(bool forced) {
    if (pingUrl_.empty()) {
        monitor_.stop();
        onMonitor(false);
    } else {
        monitor_.setUrl(pingUrl_);
        monitor_.start();
    }
    if (!forced) return;
    rt::timers().cancel(deadline_);
    deadline_ = rt::timers().after(timeout(), this, [this] {
        Log::w("[NetworkChecker] notifyURLMonitorStatus :: Ping timeout!");
        tellStatus();
    });
}

void NetworkChecker::onMonitor(bool reachable) {
    if (reachable == available_) return;
    available_ = reachable;
    if (active_) tellStatus();
}

void NetworkChecker::tellStatus() {
    rt::timers().cancel(deadline_);
    told_ = available_;
    Log::i("[NetworkChecker] network available ::", available_);
    if (available_) {
        toast("yes_conn_label"_text, NotificationToaster::CHECK_MARK);
    } else {
        if (!pingUrl_.empty()) showNoNetwork(); // show no message if the game has no server
        ServerLoader::getInstance().cancelCurrentLoad();
    }
    dispatch(STATUS);
}

void NetworkChecker::activateHandler() {
    active_ = true;
    if (available_ != told_) tellStatus();
    if (!waiting_.empty()) askForced();
}

// Called when the game goes to the background. Stops the timeout of `checkNetwork`, because the device may sleep now. No answer
// can arrive during this time, but the timeout would still expire.
void NetworkChecker::deactivateHandler() {
    active_ = false;
    rt::timers().cancel(forcedDeadline_);
}

void NetworkChecker::checkNetwork(OwnedCall<bool> callback, bool showToast, bool forced) {
    dispatch(NetworkEvent::STARTED_NET_CKECKING);
    if (!forced) return callback(networkAvailable(showToast));

    waiting_.push_back({std::move(callback), showToast});
    askForced();
}

void NetworkChecker::askForced() {
    rt::http().cancel(forcedRequest_);
    if (!pingUrl_.empty())
        forcedRequest_ = rt::http().get(pingUrl_, this, [this](const rt::HttpResult& result) { answerForced(result.ok); });
    rt::timers().cancel(forcedDeadline_);
    forcedDeadline_ = rt::timers().after(timeout(), this, [this] { answerForced(false); });
}

void NetworkChecker::answerForced(bool reachable) {
    rt::http().cancel(forcedRequest_);
    rt::timers().cancel(forcedDeadline_);
    const std::vector<Waiting> waiting = std::exchange(waiting_, {}); // a callback may start a new check
    if (!reachable && std::ranges::any_of(waiting, &Waiting::showToast)) showNoNetwork();
    for (const Waiting& each : waiting) rt::guarded("network check", [&] { each.callback(reachable); });
}

} // namespace hollyfen
