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

int discountPercentOf(const Booster& item, int price) {
    if (price < item.getPrice())
        if (const int told = ShopDialogMobile::saleOf(item.id)["discount"].integer(); told > 0) return told;
    if (item.isAction() && item.discountPercent() > 0) return item.discountPercent();
    return price < item.getOld() ? int(std::lround(100 - 100.0 * price / item.getOld())) : 0;
}

std::string timeLeftText(const Booster& amulet) {
    const bool endless = amulet.numericId() == ShopListItems::AMULET_OF_LIFE;
    return endless ? LangManager::get("best_offer_text3") : Timestamp::formatTimeShort(UserBoosters::getAmuletExpire(amulet.id));
}

} // namespace

void ShopItem::onCreated() {
    Container::onCreated();
    setName("item_" + item_->id);
    setTextOf("title", LangManager::get("booster_name_" + item_->id));
    showPictureIn(*this, "picture", item_->iconTexture());
    onPress("btnBuy", [this] { onBuy(); });
    for (const char* const change : {NetworkEvent::UPDATE_USER, NetworkEvent::UPDATE_USER_BOOSTERS, NetworkEvent::UPDATE_SALES})
        Connection::GLOBAL_DISPATCHER().on(change, this, &ShopItem::update);
    rt::clock().everySeconds(refreshSeconds, this, [this] { update(); });
    update();
}

void ShopItem::update() {
    const auto& catalogue = ShopListItems::getInstance();
    // Use the catalogue's item to find out which level unlocks the item, because the record of a special offer does not always
    // contain this level.
    const auto plain = catalogue.getBoosterById(item_->id);
    const bool inUnits = item_->type() == Booster::TYPE_BOOSTER;
    const bool active = !inUnits && UserBoosters::hasAmulet(item_->id),
               locked = !active && !catalogue.isBoosterUnlocked(item_->id);
    const int owned = inUnits ? UserBoosters::getCountById(item_->numericId()) : 0;

    getChild("picture").setAlpha(locked ? lockedAlpha : 1);
    getChild("glow").setVisible(!locked);
    setTextOf("amount", active ? std::string() : amountText(*item_, item_->getCount()));
    showBadge("owned", owned > 0, std::to_string(owned));
    showBadge("locked", locked, LangManager::get("game_level") + " " + std::to_string((plain ? plain : item_)->unlockLevel()));
    showBadge("active", active, active ? timeLeftText(*item_) : std::string());
    showBadge("new", item_->is_new() && owned <= 0, LangManager::get("new"));
    showPrice(!locked && !active);
}

void ShopItem::showBadge(const char* part, bool on, const std::string& text) const {
    getChild(part).setVisible(on);
    getChild<Container>(part).setTextOf("txt", text);
}

void ShopItem::showPrice(bool forSale) {
    const int price = Connection::priceOf(*item_);
    auto& button = getChild<ButtonWithPrice>("btnBuy");
    button.setVisible(forSale);
    button.setPrice(std::to_string(price));
    showDiscount(*this, forSale ? discountPercentOf(*item_, price) : 0);
    showOldPrice(*this, forSale && price < item_->getOld() ? std::to_string(item_->getOld()) : std::string());
}

void ShopItem::onBuy() {
    KontagentApiWrapperMobile::instance().trackEvent("shop/buy");
    KontagentApiWrapperMobile::instance().trackEvent("shop/booster_popup");
    const auto bought = [this] {
        update();
        // Do not add the particles to the sprite that contains the cards, because the list would treat the particles as another
        // card.
        rt::Sprite* const window = parent() ? parent()->parent() : nullptr;
        if (!window) return;
        const rt::Point middle = convertPoint(getChild("picture").bounds().centre(), *window);
        ParticleManager::createParticles(*window, ParticlesPreset::PRAISE_WORD_STARS, middle.x, middle.y);
    };
    PurchaseProofPopUp::getInstance().askToBuy(*item_, {this, bought});
}

} // namespace hollyfen
