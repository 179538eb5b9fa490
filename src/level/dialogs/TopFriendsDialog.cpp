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

rt::Rect TopFriendsDialog::dialogBounds() const {
    rt::Rect bounds = dialogBounds_;
    if (!hasTopFriendsPanel_) return bounds;
    if (Dim::isPortrait())
        bounds.height += scoreListHeight;
    else
        bounds.width += scoreListWidth;
    return bounds;
}

// Decides whether this dialog lists the friends' scores. Do not call this function when the screen is rotated, because the list
// could suddenly appear or disappear.
void TopFriendsDialog::updateHasTopFriendsPanel() {
    hasTopFriendsPanel_ =
        TopFriendsPanel::hasAnythingToShow() && (hasTopFriendsPanel_ || NetworkChecker::getInstance().networkAvailable(false));
}

void TopFriendsDialog::setStartDefaultPosAndTween() {
    updateHasTopFriendsPanel();
    Dialog::setStartDefaultPosAndTween();
}

void TopFriendsDialog::onShowCompleteHandler() {
    if (const int frames = framesUntilTopFriendsPanel())
        TimeoutUtil::callAfterFrames(this, frames, [this] { addTopFriendsPanel(true); });
    else
        addTopFriendsPanel(true);
    Dialog::onShowCompleteHandler();
}

void TopFriendsDialog::refreshTopPanel() {
    updateHasTopFriendsPanel();
    const rt::Point place = centredPosition(dialogBounds());
    setPosition(place.x, place.y);
    addTopFriendsPanel(true);
}

void TopFriendsDialog::addTopFriendsPanel(bool slides) {
    removeTopFriendsPanel();
    if (isClosingOrClosed() || !hasTopFriendsPanel_) return;
    try {
        const auto [level, score] = topFriendsData();
        const auto panel =
            TopFriendsPanel::create(rt::Value::record({{"id", level}, {"score", score.value_or(0)}}), score.has_value());
        topFriendsPanel_ = getChild<rt::Sprite>("top_holder").add(panel).get();
        panel->on(SocNetworkButtonMobile::CONNECTED_EVENT, this, &TopFriendsDialog::onConnected);
        slides ? panel->show(*this) : panel->init(*this);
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
    if (isClosingOrClosed() && topFriendsPanel_) std::exchange(topFriendsPanel_, {})->smartHide();
}

// Creates the list of scores again when the screen size has changed, because the list must touch the edge of the screen.
void TopFriendsDialog::onResize() {
    Dialog::onResize();
    if (topFriendsPanel_) addTopFriendsPanel(false);
}

} // namespace hollyfen
