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

void GiftContentDialog::fillLayout() {
    setTextOf("header", headerText());
    setTextOf("title_text", LangManager::get("label_reward"));
    onPress("share_button", LangManager::get("button_accept"), [this] {
        if (isClosingOrClosed()) return;
        onAccept();
        hide();
    });
    showItems();
}

// Shows the gift's items side by side, scaled to the size of the layout's object "gift_img".
void GiftContentDialog::showItems() {
    const auto row = rt::make<rt::Sprite>();
    const rt::Value content = giftContent_["content"];
    double width = 0;
    for (const auto& [name, amount] : content.members()) {
        if (!GiftContentItemView::isKnownItem(name) || amount.integer() <= 0) continue;
        row->add(rt::make<GiftContentItemView>(name, amount.integer()))->setX(width);
        width += GiftContentItemView::WIDTH;
    }
    if (width == 0) return;
    const rt::Rect box = getChild("gift_img").bounds();
    const double scale = std::min(box.width / width, box.height / GiftContentItemView::HEIGHT);
    row->setScale(scale);
    row->setPosition(box.x + std::floor((box.width - width * scale) / 2),
                     box.y + std::floor((box.height - GiftContentItemView::HEIGHT * scale) / 2));
    add(row);
}

} // namespace hollyfen
