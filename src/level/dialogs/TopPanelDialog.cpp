#include "level/dialogs/TopPanelDialog.h"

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

rt::Rect TopPanelDialog::dialogBounds() const {
    rt::Rect bounds = dialogBounds_;
    if (!hasTopPanel_) return bounds;
    if (Dim::isPortrait())
        bounds.height += scoreListHeight;
    else
        bounds.width += scoreListWidth;
    return bounds;
}

// Decides whether this dialog lists the friends' scores. Do not call this function when the screen is rotated, because the list
// could suddenly appear or disappear.
void TopPanelDialog::updateHasTopPanel() {
    hasTopPanel_ =
        TopFriendsPanel::hasAnythingToShow() && (hasTopPanel_ || NetworkChecker::getInstance().networkAvailable(false));
}

void TopPanelDialog::setStartDefaultPosAndTween() {
    updateHasTopPanel();
    Dialog::setStartDefaultPosAndTween();
}

void TopPanelDialog::onShowCompleteHandler() {
    if (const int frames = framesUntilTopPanel())
        TimeoutUtil::timeout(this, frames, [this] { addTopPanel(true); });
    else
        addTopPanel(true);
    Dialog::onShowCompleteHandler();
}

void TopPanelDialog::refreshTopPanel() {
    updateHasTopPanel();
    const rt::Point place = centredPosition(dialogBounds());
    setPosition(place.x, place.y);
    addTopPanel(true);
}

void TopPanelDialog::addTopPanel(bool slides) {
    removeTopPanel();
    if (closed() || !hasTopPanel_) return;
    try {
        const auto [level, score] = topPanelData();
        const auto panel =
            TopFriendsPanel::factory(rt::Value::record({{"id", level}, {"score", score.value_or(0)}}), score.has_value());
        topPanel_ = getChild<rt::Sprite>("top_holder").add(panel).get();
        panel->on(SocNetworkButtonMobile::CONNECTED_EVENT, this, &TopPanelDialog::onConnected);
        slides ? panel->show(*this) : panel->init(*this);
    } catch (const std::exception& error) {
        Log::e("ERROR initTop", error);
        removeTopPanel();
    }
}

void TopPanelDialog::removeTopPanel() {
    if (const auto panel = std::exchange(topPanel_, {})) panel->destroy();
}

void TopPanelDialog::hide() {
    Dialog::hide();
    if (closed() && topPanel_) std::exchange(topPanel_, {})->smartHide();
}

// Creates the list of scores again when the screen size has changed, because the list must touch the edge of the screen.
void TopPanelDialog::onResize() {
    Dialog::onResize();
    if (topPanel_) addTopPanel(false);
}

} // namespace hollyfen
