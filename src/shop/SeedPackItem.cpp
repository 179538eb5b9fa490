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

// Called when the bank window shows a pack of gold. Fills the pack's card.
void SeedPackItem::onCreated() {
    Container::onCreated();            // creates the parts of the card
    setName(Product::packName(pack_)); // for example "coins_pack_100"; all functions of this class use this name
    showPictureIn(*this, "picture", textureOfPack(pack_));
    setTextOf("title", LangManager::get(pack_["title"].text()));

    // The button shows the price at the store.
    onPress("btnBuy", InAppPurchaseManger::priceOf(name())->text, [this] {
        // If a sale has just ended, the player would get less gold than the card shows. Ignore the press in this case.
        if (Connection::goldInProduct(name()) == shownGold_) onChosen_();
    });

    // Show the amount of gold. Repeat this five times per second, because a sale can begin or end at any time.
    showSale();
    rt::clock().everySeconds(0.2, this, [this] { showSale(); });
}

// Called regularly while the bank window is open. Shows how much gold the pack contains. During a sale, a sticker on the card
// shows the extra gold, for example "+20".
void SeedPackItem::showSale() {
    // Show the pack's normal amount of gold, and the sticker with the extra gold.
    const int extraGold = BuySeedsPopupMobile::bonusGoldOf(name()); // 0: there is no sale
    setTextOf("amount", pack_["count"].text());
    auto& sticker = getChild<Container>("bonus");
    sticker.setVisible(extraGold > 0);
    sticker.setTextOf("txt", "+" + std::to_string(extraGold));

    // A sale can begin or end while the player's finger is on the buy button. Then ignore this press, because the card showed
    // another amount of gold when it began.
    const int totalGold = Connection::goldInProduct(name()); // includes the extra gold
    if (totalGold != shownGold_) getChild<Button>("btnBuy").cancelPress();
    shownGold_ = totalGold;

    showOfferText(extraGold); // a line of text, for example about the end of the sale
}

// Called regularly while the bank window is open. Fills the line of text on the card of a gold pack. `extraGold`: how much more
// gold the player gets because of a sale; 0: there is no sale
void SeedPackItem::showOfferText(int extraGold) {
    if (extraGold > 0) {
        // Show how long the sale lasts. If it has no time limit, show the word "SALE", which has the key "action".
        const double secondsLeft = BuySeedsPopupMobile::saleSecondsLeft(name()); // infinite: no time limit
        setTextOf("note", std::isfinite(secondsLeft) ? Timestamp::formatTime(secondsLeft) : LangManager::get("action"));
    } else {
        // There is no sale. But a part of the normal amount can be free. Show how much, for example "20 of it free".
        const int freePart = pack_["bonus"].integer();
        setTextOf("note", freePart > 0 ? LangManager::getText("bank_free_share", freePart) : std::string());
    }
}

} // namespace hollyfen
