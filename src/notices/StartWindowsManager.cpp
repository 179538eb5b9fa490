#include "notices/StartWindowsManager.h"

#include "app/Display.h"
#include "base/SharedManager.h"
#include "base/Timestamp.h"
#include "base/log/Log.h"
#include "notices/CompetitionDialog.h"
#include "runtime/data/Guard.h"
#include "shop/SeedsSaleDialog.h"
#include "shop/wheel/WheelDialog.h"
#include "tutorial/HelperHF.h"

#include <algorithm>

namespace hollyfen {

struct StartWindowsManager::PopupWindow {
    std::string_view name;
    void (*opener)() = nullptr; // opens the window; null: the main menu opens it, see `isOpenedByMenu()`
    bool (*isWindowOpen)() = nullptr;
    int DELAY_SHOW = 0;             // after the window was shown, it is not shown again for this number of seconds
    bool countsTowardsLimit = true; // the limit is `MAX_WINDOWS_PER_RUN`
    bool waitsForMap = false;       // true if the window can only open on the map
    // True for the window with the current sales (ActionDialogMobile). It appears in the main menu, without this class.
    bool isOpenedByMenu() const { return opener == nullptr; }
};

namespace {

using PopupWindow = StartWindowsManager::PopupWindow;
constexpr double retryDelay = 250; // milliseconds

template <class T>
bool isWindowOpen() {
    return T::existingInstance() != nullptr;
}

constexpr PopupWindow windows[] = {
    {.name = "WheelDialog",
     .opener = [] { WheelDialog::getInstance().showNow(); },
     .isWindowOpen = isWindowOpen<WheelDialog>,
     .countsTowardsLimit = false}, // because the player opens this window
    {.name = "SeedsSaleDialog",
     .opener = [] { SeedsSaleDialog::getInstance().show(); },
     .isWindowOpen = isWindowOpen<SeedsSaleDialog>},
    {.name = "CompetitionDialog",
     .opener = [] { CompetitionDialog::getInstance().show(); },
     .isWindowOpen = isWindowOpen<CompetitionDialog>,
     .waitsForMap = true},
    {.name = "ActionDialog", .DELAY_SHOW = Timestamp::DAY},
};

double nowInMilliseconds() { return double(Timestamp::serverTime()) * 1000; }

// Returns false if the window was already shown a short time ago. For example, the window "ActionDialog" is due once a day.
bool isDue(const PopupWindow& window) {
    const rt::Value lastShown = SharedManager::getSetting(window.name, "last_date");
    if (window.DELAY_SHOW == 0 || !lastShown.exists()) return true; // has no minimum delay, or was never shown
    const double millisecondsSince = nowInMilliseconds() - lastShown.date().milliseconds;
    return millisecondsSince >= window.DELAY_SHOW * 1000.0; // DELAY_SHOW is in seconds
}

} // namespace

StartWindowsManager& StartWindowsManager::instance() {
    static StartWindowsManager manager;
    return manager;
}

bool StartWindowsManager::isQueued(std::string_view name) const {
    return std::ranges::find(queue_, name, &PopupWindow::name) != queue_.end();
}

bool StartWindowsManager::isPopupActive() const {
    return !queue_.empty() && (frontWindowState_ != FrontWindowState::Opened || queue_.front()->isWindowOpen());
}

// Adds a window to the queue. The queue contains windows that the game opens by itself, such as special offers, and shows them
// one after the other. `name` is the name of the window's class.
void StartWindowsManager::add_to_show(std::string_view name) {
    // If the window at the front of the queue was destroyed without a call of close_window(), remove its entry now.
    if (!queue_.empty() && !isPopupActive()) close_window(queue_.front()->name);

    // Find the window in the table of all windows that can be in the queue.
    const auto window = std::ranges::find(windows, name, &PopupWindow::name);
    if (window == std::end(windows)) return Log::e("[StartWindowsManager] add_to_show :: no such window:", name);

    // Do not add it twice, or if it was already shown a short time ago.
    if (isQueued(name) || !isDue(*window)) return;

    // Add it. If it is the only window in the queue, open it now.
    queue_.push_back(window);
    if (queue_.size() == 1) showFrontWindow();
}

void StartWindowsManager::close_window(std::string_view name) {
    // If a window closes while it is being opened, showFrontWindow() notices this and continues with the next window.
    if (frontWindowState_ == FrontWindowState::Opening || !isQueued(name)) return;
    removeFrontWindow();
    showFrontWindow();
}

void StartWindowsManager::clearQueueWindows() {
    while (!queue_.empty()) removeFrontWindow();
}

void StartWindowsManager::removeFrontWindow() {
    if (!queue_.empty()) queue_.pop_front();
    frontWindowState_ = FrontWindowState::NotOpened;
    rt::timers().cancel(std::exchange(retryTimer_, 0));
}

// Opens the first window in the queue. If this window cannot open, removes it and tries the next one.
void StartWindowsManager::showFrontWindow() {
    while (!queue_.empty()) {
        const PopupWindow& window = *queue_.front();

        // The game shows only a few of these windows until the application exits. If there were enough, skip this window.
        const bool isLimitReached = window.countsTowardsLimit && shownWindowCount_ >= MAX_WINDOWS_PER_RUN;
        if (!isLimitReached) {
            // During a tutorial, all windows wait. Some windows also wait until the player returns to the map.
            const bool isTutorialOpen = HelperHF::onScreen;
            const bool mustWait = isTutorialOpen || (window.waitsForMap && !Display::isMap());
            if (mustWait) return showFrontWindowLater();

            const bool isOpen = openAndCount(window);
            if (isOpen) return; // when the window closes, close_window() continues with the next window
        }
        removeFrontWindow(); // continue with the next window
    }
}

// Calls showFrontWindow() again after a short time.
void StartWindowsManager::showFrontWindowLater() {
    const bool isFirstTry = retryTimer_ == 0; // removeFrontWindow() resets the timer for the next window
    const bool isTutorialOpen = HelperHF::onScreen;
    if (isFirstTry && isTutorialOpen) Log::i("Tutorial is active, skip to show " + std::string(queue_.front()->name));
    retryTimer_ = rt::timers().afterMilliseconds(retryDelay, rt::permanentCallbackOwner(), [this] { showFrontWindow(); });
}

// Opens a window from the queue. Also counts it, because the game opens only a few of these windows until the application exits.
// Returns true if the window is open, so that the next window must wait until it closes.
bool StartWindowsManager::openAndCount(const PopupWindow& window) {
    // The main menu opens the window with the current sales, so only count this window here.
    if (window.isOpenedByMenu()) {
        countAsShown(window);
        return false;
    }

    // Open any other window.
    frontWindowState_ = FrontWindowState::Opening;
    rt::runGuarded("a start window", window.opener);
    const bool hasOpened = window.isWindowOpen();
    frontWindowState_ = hasOpened ? FrontWindowState::Opened : FrontWindowState::NotOpened;
    if (hasOpened) countAsShown(window);
    return hasOpened;
}

void StartWindowsManager::countAsShown(const PopupWindow& window) {
    if (window.countsTowardsLimit) ++shownWindowCount_;
    SharedManager::setSetting(window.name, "hasShown", 1);
    SharedManager::setSetting(window.name, "last_date", rt::Value::Date{nowInMilliseconds()});
}

} // namespace hollyfen
