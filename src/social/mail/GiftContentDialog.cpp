#include "social/mail/GiftContentDialog.h"

#include "app/Display.h"
#include "base/lang/LangManager.h"
#include "social/mail/GiftContentItemView.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {

std::string GiftContentDialog::headerText() const { return LangManager::get("gift_title"); }

// Gifts in the mail are opened on the map. But the device's game services ("GPG") can deliver a gift on every screen.
bool GiftContentDialog::canShowOnScreen() const { return isGPGgift_ || Display::isMap(); }

// Fills this window, which shows the player the items that a gift contained.
void GiftContentDialog::fillLayout() {
    setTextOf("header", headerText());
    setTextOf("title_text", LangManager::get("label_reward"));

    // In spite of its name, this button does not share anything. It closes the window.
    onPress("share_button", LangManager::get("button_accept"), [this] {
        if (isClosingOrClosed()) return; // the player has pressed the button twice
        onAccept();                      // subclasses can do something here
        hide();
    });

    showItems();
}

// Shows the gift's items side by side. Together, they fill the place that the layout reserves for them.
void GiftContentDialog::showItems() {
    // Put the items into a row, from left to right. Leave out items that this version of the game does not know.
    const auto row = rt::make<rt::Sprite>();
    const rt::Value content = giftContent_["content"]; // the name and the amount of each item
    double width = 0;
    for (const auto& [name, amount] : content.members()) {
        if (!GiftContentItemView::isKnownItem(name) || amount.integer() <= 0) continue;
        row->add(rt::make<GiftContentItemView>(name, amount.integer()))->setX(width);
        width += GiftContentItemView::WIDTH;
    }
    if (width == 0) return; // there are no items

    // Scale the row so that it fits into the place "gift_img", and centre it there.
    const rt::Rect box = getChild("gift_img").bounds();
    const double scale = std::min(box.width / width, box.height / GiftContentItemView::HEIGHT);
    row->setScale(scale);
    row->setPosition(box.x + std::floor((box.width - width * scale) / 2),
                     box.y + std::floor((box.height - GiftContentItemView::HEIGHT * scale) / 2));
    add(row);
}

} // namespace hollyfen
