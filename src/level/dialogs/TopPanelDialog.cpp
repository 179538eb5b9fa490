#include "level/dialogs/TopPanelDialog.h"

#include "base/Dim.h"
#include "runtime/data/Guard.h"
#include "server/NetworkChecker.h"
#include "social/TopFriendsPanel.h"

namespace hollyfen {

namespace {
constexpr double roomBelow = 455, roomBeside = 546; // for the list, on an upright and on a wide screen
}

rt::Rect TopPanelDialog::boundsWithTopPanel() const {
    rt::Rect bounds = dialogBounds_;
    if (!TopFriendsPanel::hasAnythingToShow()) return bounds;
    if (Dim::isPortrait())
        bounds.height += roomBelow;
    else
        bounds.width += roomBeside;
    return bounds;
}

void TopPanelDialog::showTopPanel() { addTopPanel(true); }

void TopPanelDialog::addTopPanel(bool slides) {
    if (!TopFriendsPanel::hasAnythingToShow() || !NetworkChecker::getInstance().networkAvailable(false)) return;
    topPanelIsUpright_ = Dim::isPortrait();
    const bool made = rt::guarded("friends' top list", [&] {
        topPanel_ = makeTopPanel();
        if (!topPanel_) return;
        getChild<rt::Sprite>("top_holder").add(topPanel_);
        if (slides)
            topPanel_->show(*this);
        else
            topPanel_->init(*this);
    });
    if (!made) removeTopPanel();
}

void TopPanelDialog::removeTopPanel() {
    if (const auto panel = std::exchange(topPanel_, nullptr)) panel->destroy();
}

void TopPanelDialog::fadeTopPanel() {
    if (const auto panel = std::exchange(topPanel_, nullptr)) panel->smartHide();
}

void TopPanelDialog::refreshTopPanel() {
    removeTopPanel();
    showTopPanel();
}

void TopPanelDialog::onResize() {
    Dialog::onResize();
    if (closed() || !topPanel_ || topPanelIsUpright_ == Dim::isPortrait()) return;
    removeTopPanel();
    addTopPanel(false);
}

} // namespace hollyfen
