#include "level/dialogs/TopFriendsDialog.h"

#include "base/Dim.h"
#include "base/TimeoutUtil.h"
#include "base/log/Log.h"
#include "server/NetworkChecker.h"
#include "social/SocNetworkButtonMobile.h"
#include "social/TopFriendsPanel.h"

namespace hollyfen {

namespace {
// The list of the friends' scores is below the dialog on a portrait screen, and beside the dialog on a landscape screen.
constexpr double scoreListHeight = 455;
constexpr double scoreListWidth = 546;
} // namespace

// Returns the area of the dialog, including the list of the friends' scores. The dialog is centred on the screen by this area.
rt::Rect TopFriendsDialog::dialogBounds() const {
    rt::Rect bounds = dialogBounds_; // the area without the list
    if (!hasTopFriendsPanel_) return bounds;

    // The list is below the dialog on a portrait screen, and beside it on a landscape screen.
    if (Dim::isPortrait())
        bounds.height += scoreListHeight;
    else
        bounds.width += scoreListWidth;
    return bounds;
}

// Decides whether this dialog lists the friends' scores. Do not call this function when the screen is rotated, because the list
// could suddenly appear or disappear.
void TopFriendsDialog::decideWhetherToShowTopFriends() {
    // If the list is already visible, it stays visible without an internet connection.
    hasTopFriendsPanel_ = TopFriendsPanel::hasAnythingToShow() && (hasTopFriendsPanel_ || NetworkChecker::isOnline());
}

void TopFriendsDialog::setStartDefaultPosAndTween() {
    decideWhetherToShowTopFriends();
    Dialog::setStartDefaultPosAndTween();
}

void TopFriendsDialog::onShowCompleteHandler() {
    const int delayFrames = framesUntilTopFriendsPanel();
    if (delayFrames > 0)
        TimeoutUtil::callAfterFrames(this, delayFrames, [this] { addTopFriendsPanel(Entrance::SlideIn); });
    else
        addTopFriendsPanel(Entrance::SlideIn);
    Dialog::onShowCompleteHandler();
}

void TopFriendsDialog::refreshTopPanel() {
    decideWhetherToShowTopFriends();
    const rt::Point place = centredPosition(dialogBounds());
    setPosition(place.x, place.y);
    addTopFriendsPanel(Entrance::SlideIn);
}

// Adds the list of the friends' scores to the dialog. `appearance`: whether the list slides in or is visible at once.
void TopFriendsDialog::addTopFriendsPanel(Entrance appearance) {
    // Remove the old list, if there is one.
    removeTopFriendsPanel();
    if (isClosingOrClosed() || !hasTopFriendsPanel_) return;

    // If the list cannot be created, show the dialog without it.
    try {
        // Create the list for the level of this dialog. If the player has just won the level, the list also contains the new
        // score.
        const TopFriendsData data = topFriendsData();
        const bool isNewScore = data.score.has_value();
        const rt::Value result = rt::Value::record({{"id", data.level}, {"score", data.score.value_or(0)}});
        const auto panel = TopFriendsPanel::create(result, isNewScore);
        topFriendsPanel_ = getChild<rt::Sprite>("top_holder").add(panel).get();

        // A guest sees a connect button instead of the scores. Call onConnected() when they have logged in.
        panel->on(SocNetworkButtonMobile::CONNECTED_EVENT, this, &TopFriendsDialog::onConnected);

        // Show the list.
        if (appearance == Entrance::SlideIn)
            panel->show(*this);
        else
            panel->init(*this);
    } catch (const std::exception& error) {
        Log::e("ERROR initTop", error);
        removeTopFriendsPanel();
    }
}

void TopFriendsDialog::removeTopFriendsPanel() {
    if (const auto panel = std::exchange(topFriendsPanel_, {})) panel->destroy();
}

void TopFriendsDialog::hide() {
    Dialog::hide();
    if (!isClosingOrClosed()) return; // the dialog refuses to close
    if (const auto panel = std::exchange(topFriendsPanel_, {})) panel->smartHide();
}

// Creates the list of scores again when the screen size has changed, because the list must touch the edge of the screen.
void TopFriendsDialog::onResize() {
    Dialog::onResize();
    if (topFriendsPanel_) addTopFriendsPanel(Entrance::Immediate);
}

} // namespace hollyfen
