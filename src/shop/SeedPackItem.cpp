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
    const int gold = Connection::goldOfProduct(name());
    // The player must not buy the pack with a press that began when the pack showed a different amount.
    if (gold != shownGold_) getChild<Button>("btnBuy").cancelPress();
    shownGold_ = gold;

    const int saleGold = BuySeedsPopupMobile::bonusGoldOf(name()), includedFreeGold = pack_["bonus"].integer();
    auto& sticker = getChild<Container>("bonus");
    sticker.setVisible(saleGold > 0);
    sticker.setTextOf("txt", "+" + std::to_string(saleGold));
    if (saleGold > 0) {
        const double secondsLeft = BuySeedsPopupMobile::saleSecondsLeft(name()); // infinite if the sale has no time limit
        setTextOf("note", std::isfinite(secondsLeft) ? Timestamp::formatTime(secondsLeft) : LangManager::get("action"));
    } else {
        setTextOf("note", includedFreeGold > 0 ? LangManager::getText("bank_free_share", includedFreeGold) : std::string());
    }
}

} // namespace hollyfen
