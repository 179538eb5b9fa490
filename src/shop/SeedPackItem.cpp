#include "shop/SeedPackItem.h"

#include "base/Timestamp.h"
#include "base/lang/LangManager.h"
#include "runtime/anim/Clock.h"
#include "server/Connection.h"
#include "shop/BuySeedsPopupMobile.h"
#include "shop/ShopParts.h"
#include "shop/billing/InAppPurchaseManger.h"
#include "shop/billing/Product.h"
#include "toolkit/buttons/Button.h"

#include <cmath>

namespace hollyfen {

void SeedPackItem::onCreated() {
    Container::onCreated();
    setName(Product::nameOfPack(pack_));
    showPictureIn(*this, "picture", packTexture(pack_));
    setTextOf("title", LangManager::get(pack_["title"].text()));
    onPress("btnBuy", InAppPurchaseManger::priceOf(name())->text, [this] {
        // If a sale has just ended, the player would get less gold than the pack shows. In this case, ignore the press.
        if (Connection::goldOfProduct(name()) == shownGold_) onChosen_();
    });
    showSale();
    rt::clock().everySeconds(0.2, this, [this] { showSale(); });
}

// Shows how much gold the pack contains. This is the pack's member `count`, which already includes the free gold (`bonus`).
// During a sale, the player gets even more gold. The function shows this extra gold separately.
void SeedPackItem::showSale() {
    setTextOf("amount", pack_["count"].text()); // the server can change `count` while the window is open
    const int onTop = BuySeedsPopupMobile::bonusGoldOf(name()), included = pack_["bonus"].integer();
    const double left = BuySeedsPopupMobile::saleSecondsLeft(name());
    const int gold = Connection::goldOfProduct(name());
    if (gold != shownGold_) getChild<Button>("btnBuy").cancelPress();
    shownGold_ = gold;
    auto& sticker = getChild<Container>("bonus");
    sticker.setVisible(onTop > 0);
    sticker.setTextOf("txt", "+" + std::to_string(onTop));
    if (onTop > 0)
        setTextOf("note", std::isfinite(left) ? Timestamp::formatTime(left) : LangManager::get("action"));
    else
        setTextOf("note", included > 0 ? LangManager::getText("bank_free_share", included) : std::string());
}

} // namespace hollyfen
