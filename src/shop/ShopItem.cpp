#include "shop/ShopItem.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "base/Timestamp.h"
#include "base/lang/LangManager.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "server/Connection.h"
#include "shop/PurchaseProofPopUp.h"
#include "shop/ShopDialogMobile.h"
#include "shop/ShopParts.h"
#include "toolkit/buttons/ButtonWithPrice.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

#include <cmath>

namespace hollyfen {
namespace {

constexpr double lockedAlpha = 0.45;
constexpr double refreshSeconds = 20; // must be less than a minute, because the card shows remaining times in minutes

// Prefers the percentage that the server has sent for a sale or a special offer. Otherwise, calculates it from the prices.
int discountPercentOf(const Booster& item, int price) {
    const int salePercent = ShopDialogMobile::saleOf(item.id)["discount"].integer();
    if (price < item.getPrice() && salePercent > 0) return salePercent;
    if (item.isAction() && item.discountPercent() > 0) return item.discountPercent();
    const int normalPrice = item.getOld();
    return price < normalPrice ? int(std::lround(100 - 100.0 * price / normalPrice)) : 0;
}

std::string timeLeftText(const Booster& amulet) {
    const bool lastsForever = amulet.numericId() == ShopListItems::AMULET_OF_LIFE;
    if (lastsForever) return LangManager::get("best_offer_text3");
    return Timestamp::formatTimeShort(UserBoosters::getAmuletExpire(amulet.id));
}

} // namespace

// Called when the shop shows an item. Fills the item's card, and keeps it up to date.
void ShopItem::onCreated() {
    Container::onCreated(); // creates the parts of the card
    setName("item_" + item_->id);
    setTextOf("title", LangManager::get("booster_name_" + item_->id));
    showPictureIn(*this, "picture", item_->iconTexture());
    onPress("btnBuy", [this] { onBuy(); });

    // update() shows everything that can change, for example the price. Call it when the player's data, their items or the sales
    // change. Also call it regularly, because some cards show a remaining time.
    for (const char* const change : {NetworkEvent::UPDATE_USER, NetworkEvent::UPDATE_USER_BOOSTERS, NetworkEvent::UPDATE_SALES})
        Connection::GLOBAL_DISPATCHER().on(change, this, &ShopItem::update);
    rt::clock().everySeconds(refreshSeconds, this, [this] { update(); });
    update();
}

// Updates the card of an item in the shop. Called when the card is created, and when the prices or the player's items have
// changed.
void ShopItem::update() {
    // Find out which level unlocks the item. The record of a special offer does not always contain this level, so use the item
    // with the same id from the catalogue.
    const auto& catalogue = ShopListItems::getInstance();
    const auto catalogueItem = catalogue.getBoosterById(item_->id);
    const int unlockLevel = (catalogueItem ? catalogueItem : item_)->requiredLevel();

    // Find out what the player already has. They can own several boosters of the same kind. All other items, for example amulets,
    // are either active or not.
    const bool isBooster = item_->type() == Booster::TYPE_BOOSTER;
    const int ownedCount = isBooster ? UserBoosters::getCountById(item_->numericId()) : 0;
    const bool isActive = !isBooster && UserBoosters::hasAmulet(item_->id);
    const bool isLocked = !isActive && !catalogue.isBoosterUnlocked(item_->id);

    // Show the picture. If the item is locked, the picture is pale and does not glow.
    getChild("picture").setAlpha(isLocked ? lockedAlpha : 1);
    getChild("glow").setVisible(!isLocked);

    // Show how much the player gets for the price, for example "x3". An active item shows its remaining time instead.
    setTextOf("amount", isActive ? std::string() : amountText(*item_, item_->getCount()));

    // Show or hide the small badges on the card. The second argument is true if the badge is visible.
    showBadge("owned", ownedCount > 0, std::to_string(ownedCount));
    showBadge("locked", isLocked, LangManager::get("game_level") + " " + std::to_string(unlockLevel));
    showBadge("active", isActive, isActive ? timeLeftText(*item_) : std::string());
    showBadge("new", item_->is_new() && ownedCount <= 0, LangManager::get("new"));

    // Show the price and the buy button, but only if the player can buy the item.
    const bool canBuy = !isLocked && !isActive;
    showPrice(canBuy);
}

void ShopItem::showBadge(const char* part, bool isVisible, const std::string& text) const {
    getChild(part).setVisible(isVisible);
    getChild<Container>(part).setTextOf("txt", text);
}

void ShopItem::showPrice(bool canBuy) {
    const int price = Connection::priceOf(*item_), normalPrice = item_->getOld();
    auto& button = getChild<ButtonWithPrice>("btnBuy");
    button.setVisible(canBuy);
    button.setPrice(std::to_string(price));
    showDiscount(*this, canBuy ? discountPercentOf(*item_, price) : 0);
    showOldPrice(*this, canBuy && price < normalPrice ? std::to_string(normalPrice) : std::string());
}

// Called when the player presses the buy button of an item in the shop.
void ShopItem::onBuy() {
    // Report the press for the statistics.
    KontagentApiWrapperMobile::instance().trackEvent("shop/buy");
    KontagentApiWrapperMobile::instance().trackEvent("shop/booster_popup");

    // This function is called when the player has bought the item. It updates the card and shows some stars on the item's
    // picture.
    const auto bought = [this] {
        update();

        // The card's parent is the list of cards. Do not add the stars to this list, because it would treat them as another card.
        // Add them to the list's parent.
        rt::Sprite* const window = parent() ? parent()->parent() : nullptr;
        if (!window) return;
        const rt::Point middle = localToOther(getChild("picture").bounds().centre(), *window);
        ParticleManager::createParticles(*window, ParticlesPreset::PRAISE_WORD_STARS, middle.x, middle.y);
    };

    // Open the window that asks the player to confirm the purchase.
    PurchaseProofPopUp::getInstance().askToBuy(*item_, {this, bought});
}

} // namespace hollyfen
