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

// Shows the pack's gold and, beside it, the extra gold of a sale. Both amounts can change while the window is open.
void SeedPackItem::showSale() {
    const int allGold = Connection::goldOfProduct(name()); // the pack's gold plus the extra gold
    // The player must not buy the pack with a press that began when the pack showed a different amount.
    if (allGold != shownGold_) getChild<Button>("btnBuy").cancelPress();
    shownGold_ = allGold;

    setTextOf("amount", pack_["count"].text());
    const int saleGold = BuySeedsPopupMobile::bonusGoldOf(name());
    auto& sticker = getChild<Container>("bonus");
    sticker.setVisible(saleGold > 0);
    sticker.setTextOf("txt", "+" + std::to_string(saleGold));
    if (saleGold > 0) {
        const double secondsLeft = BuySeedsPopupMobile::saleSecondsLeft(name()); // infinite if the sale has no time limit
        setTextOf("note", std::isfinite(secondsLeft) ? Timestamp::formatTime(secondsLeft) : LangManager::get("action"));
    } else {
        const int freeShare = pack_["bonus"].integer(); // the part of the pack's gold that the player gets for free
        setTextOf("note", freeShare > 0 ? LangManager::getText("bank_free_share", freeShare) : std::string());
    }
}

} // namespace hollyfen
