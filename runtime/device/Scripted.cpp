#include "runtime/device/Scripted.h"

#include "runtime/anim/Timers.h"

namespace rt::scripted {

void DeviceInfo::addScreenRotationListener(CallbackOwner* owner, std::function<bool()> notice) {
    rotationListeners_.push_back({weakRefOf(owner), std::move(notice)});
}

bool DeviceInfo::rotateDevice(devices::Orientation orientation) {
    orientationOfDevice = orientation;
    bool isPrevented = false;
    for (const auto& [owner, preventsRotation] : std::vector(rotationListeners_))
        if (owner && preventsRotation()) isPrevented = true;
    return isPrevented;
}

bool SystemServices::openLink(const std::string& url) {
    if (canOpenLinks) openedLinks.push_back(url);
    return canOpenLinks;
}

bool SystemServices::composeEmail(const std::string& to, const std::string& subject, const std::string& body,
                                  const std::vector<std::string>& attachments) {
    if (canOpenLinks) emails.push_back({to, subject, body, attachments});
    return canOpenLinks;
}

void SystemServices::showAlert(const std::string& title, const std::string& message, const std::vector<std::string>& buttons,
                               CallbackOwner* owner, std::function<void(int)> answered) {
    alerts.push_back({title, message, buttons, weakRefOf(owner), std::move(answered)});
}

std::vector<std::string> SystemServices::alertButtons() const {
    return alerts.empty() ? std::vector<std::string>() : alerts.back().buttons;
}

// For tests: presses a button of the message box that is on top. `button` is the button's index. Returns false if there is no
// such button.
bool SystemServices::pressAlertButton(int button) {
    if (button < 0 || button >= int(alertButtons().size())) return false; // these are the buttons of the last alert in `alerts`

    // Close the message box, which is the last one in the list.
    const Alert alert = std::move(alerts.back());
    alerts.pop_back();

    // Tell the game which button was pressed. With a delay of 0, this happens in the next game step. Real message boxes also
    // answer in a later game step.
    timers().afterMilliseconds(0, permanentCallbackOwner(), [alert, button] {
        if (alert.owner && alert.onAnswered) alert.onAnswered(button);
    });
    return true;
}

// For tests: simulates that a web page opens, for example because the player has clicked on a link. Sends the same events as a
// real web view.
void WebView::openPage(const std::string& url) {
    // Tell the game which page is going to open. The game can prevent this.
    Event locationChanging(LOCATION_CHANGING, url);
    dispatch(locationChanging);
    if (locationChanging.wasStoppedByListener()) return;

    // Open the page.
    history.push_back(url);      // for goBack()
    visitedPages.push_back(url); // for tests; this list never gets shorter

    // Tell the game that the page has opened and is completely loaded. A simulated page needs no time to load.
    dispatch(LOCATION_CHANGE, url);
    dispatch(COMPLETE);

    // Let the test react to the page. For example, it may simulate that the player logs in, which opens the next page.
    if (onPageOpened) onPageOpened(url);
}

void WebView::hide() {
    isShown = false;
    history.clear();
}

void WebView::goBack() {
    if (!canGoBack()) return;
    history.pop_back();
    dispatch(LOCATION_CHANGE, currentUrl());
}

void Notifications::simulateClick(int id) {
    const auto notification = scheduled.find(id);
    if (notification == scheduled.end()) return;
    const Value eventData = Value::record({{"id", id}, {"message", notification->second.message}});
    scheduled.erase(notification);
    dispatch(OPENED, eventData);
}

void PushNotifications::requestToken(const std::string& sender) {
    senderIds.push_back(sender);
    if (!isSupported)
        dispatch(TOKEN_REFUSED);
    else if (!token.empty())
        timers().afterMilliseconds(0, this, [this] { dispatch(TOKEN_RECEIVED, token); });
}

Value NativeModule::call(const std::string& function, const Value& arguments) {
    calls.emplace_back(function, arguments);
    if (!isSupported) return {};
    const Value result = onCall ? onCall(function, arguments) : Value(); // call it even if there is a preset result
    return presetResults.has(function) ? presetResults[function] : result;
}

FakeDevice::FakeDevice() {
    replaceDevice(Device{info, systemServices, webView, notifications, pushNotifications, billing, socialNetwork, gameServices,
                         referrer, adAttribution});
}
FakeDevice::~FakeDevice() { replaceDevice({}); }

} // namespace rt::scripted
