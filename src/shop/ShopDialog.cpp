#include "shop/ShopDialog.h"

#include "base/lang/LangManager.h"
#include "data/Actions.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "map/MainPanel.h"
#include "runtime/data/Utf8.h"
#include "server/MobileNetworkingManager.h"
#include "server/NetworkChecker.h"
#include "shop/BuySeedsPopup.h"
#include "shop/ShopItem.h"
#include "shop/ShopParts.h"
#include "toolkit/containers/VScroll.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <algorithm>

namespace hollyfen {
namespace {

// Returns all items that the shop sells. `offers` are items at a special price.
std::vector<ShopListItems::Item> itemsForSale(const std::vector<ShopListItems::Item>& offers) {
    ShopListItems& catalogue = ShopListItems::getInstance();
    catalogue.chooseVipSubscriptionToSell(); // there are two VIP subscriptions, but the shop only sells one of them

    // Collect the normal items. Leave out items that are no longer sold, unless the player still uses one. The shop then shows
    // how long it still works.
    std::vector<ShopListItems::Item> items;
    for (const auto& item : catalogue.getListItems()) {
        if (!catalogue.isValidShopItem(item->numericId())) continue;
        const bool isDiscontinued = item->outOfDate();
        const bool isInUse = UserBoosters::hasAmulet(item->id); // an amulet works for a limited time
        if (!isDiscontinued || isInUse) items.push_back(item);
    }

    // Add the special offers. Each offer replaces the normal item with the same id, if there is one.
    for (const auto& offer : offers) {
        const auto normalItem = std::ranges::find(items, offer->id, &Booster::id);
        if (normalItem != items.end())
            *normalItem = offer;
        else
            items.push_back(offer);
    }
    return items;
}

// A card with two buttons. The player can give lives to friends, or ask friends for lives. Both buttons use the device's game
// services.
class ShopGiftItem : public Container {
protected:
    std::string parseUIClass() const override { return "ShopGiftItem"; }
    void onCreated() override {
        Container::onCreated();
        setName("gift");
        setTextOf("title", LangManager::get("shop_gift_title"));
        onPress("btnSend", LangManager::get("shop_gift_send"), [] {
            if (NetworkChecker::getInstance().networkAvailable()) MobileNetworkingManager::gameService->requestGift();
        });
        onPress("btnAsk", LangManager::get("ask_button"), [] {
            if (NetworkChecker::getInstance().networkAvailable()) MobileNetworkingManager::gameService->requestWish();
        });
    }
};

} // namespace

void ShopDialog::onCreated() {
    SingletonDialog::onCreated();
    rt::clock().everySeconds(1, this, [this] {
        if (std::ranges::any_of(offers_, &Booster::isOver)) rebuildWindow();
    });
}

void ShopDialog::show() {
    LevelLoadingPanel::getInstance().hideWithoutCook(); // hides the spinner that the map's shop button has shown
    SingletonDialog::show();
}

// Called when the shop opens, and when it must be built again, for example because a sale has ended. Fills the window with a card
// for each item.
void ShopDialog::fillLayout() {
    // While the shop was opening, this flag kept the map from opening a level. From now on, the shop's window prevents this.
    MainPanel::isShowingPopup = false;

    // Show the title and the player's gold. The button beside the gold opens the bank, which sells gold.
    setTextOf("header", rt::utf8::upper(LangManager::get("shop_title")));
    keepGoldUpdated(*this);
    onPress("btnAdd", [] { BuySeedsPopup::getInstance().show(); });

    // Create the cards. Some items are offered at a special price.
    const auto cards = rt::make<rt::Sprite>();
    cards_ = cards.get();                 // refresh() updates these cards
    offers_ = Actions::getActionsGoods(); // the items at a special price
    for (const auto& item : itemsForSale(offers_)) cards->add(rt::make<ShopItem>(item));

    // If the player is signed in to the device's game services, add a card for gifts between friends.
    if (const auto& services = MobileNetworkingManager::gameService; services && services->authenticated)
        cards->add(rt::make<ShopGiftItem>());

    // Show the cards in a list that the player can scroll.
    auto& list = getChild<VScroll>("scroll");
    list.setContent(getChild<rt::Sprite>("list"), *cards);
    list.scrollTo(0);
}

void ShopDialog::refresh() {
    if (!cards_) return;
    for (const rt::DisplayObjectPtr& card : cards_->childList())
        if (auto* const item = dynamic_cast<ShopItem*>(card.get())) item->update();
}

} // namespace hollyfen
