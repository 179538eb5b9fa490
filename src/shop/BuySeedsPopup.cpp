#include "shop/BuySeedsPopup.h"

#include "analytics/AttributionTrackerData.h"
#include "analytics/KontagentApiWrapperMobile.h"
#include "base/Dim.h"
#include "base/lang/LangManager.h"
#include "data/SeedPacksList.h"
#include "level/BubbleMain.h"
#include "map/MainPanel.h"
#include "runtime/data/Guard.h"
#include "runtime/display/MinSizeSprite.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "shop/SeedPackItem.h"
#include "shop/ShopParts.h"
#include "shop/billing/InAppPurchaseManger.h"
#include "shop/billing/Product.h"
#include "social/PellSocApi.h"
#include "social/networks/FBMNetwork.h"

#include <algorithm>

namespace hollyfen {
namespace {

std::vector<rt::Value> packsWithAPrice() {
    const rt::Value allPacks = SeedPacksList::getList();
    std::vector<rt::Value> packs;
    for (const rt::Value& pack : allPacks.items())
        if (InAppPurchaseManger::priceOf(Product::packName(pack))) packs.push_back(pack);
    return packs;
}

} // namespace

std::string BuySeedsPopup::parseUIClass() const {
    return packsWithAPrice().empty() ? byOrientation("BuySeedsNoticePort", "BuySeedsNoticeLand")
                                     : byOrientation("BuySeedsPopupPort", "BuySeedsPopupLand");
}

void BuySeedsPopup::onCreated() {
    SingletonDialog::onCreated();
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::APP_PRODUCTS_LOADED, this, [this] { rebuildWindow(); });
}

// Opens the bank: the window in which the player can buy gold for real money.
void BuySeedsPopup::show() {
    if (currentState() != CREATED) return; // the window is already open

    // If the player is in a level with a time limit, stop the countdown. destruct() starts it again when the window closes.
    if (BubbleMain* const level = BubbleMain::getInstance(); level && level->isCountingDown()) {
        level->stopCountdown();
        pausedLevel_ = level;
    }

    // Ask the store for the prices. Also ask for orders that the player has paid for, but has not received yet.
    InAppPurchaseManger::getProducts();
    InAppPurchaseManger::restoreTransactions();

    // Show the window.
    SingletonDialog::show();
}

void BuySeedsPopup::showWithCallback(OwnedCallback<> closed) {
    onClosed_ = std::move(closed);
    show();
}

void BuySeedsPopup::fillLayout() {
    setTextOf("header", LangManager::get("bank_title"));
    keepGoldUpdated(*this);
    if (const auto packs = packsWithAPrice(); !packs.empty()) return layOutPacks(packs);
    setTextOf("desc_text", LangManager::get(InAppPurchaseManger::isAvailable() ? "bank_no_prices" : "bank_no_store"));
    onPress("btnOk", LangManager::get("button_ok"), [this] { hide(); });
}

// Called when the bank window opens. Shows the packs of gold that the player can buy: side by side, or one below the other if the
// screen is in portrait orientation.
void BuySeedsPopup::layOutPacks(const std::vector<rt::Value>& packs) {
    // Divide the area into places of equal size, one for each pack. `place` is the first one.
    auto& area = getChild<rt::MinSizeSprite>("packs");
    const double columns = Dim::isPortrait() ? 1 : double(packs.size()), rows = Dim::isPortrait() ? double(packs.size()) : 1;
    rt::Rect place{0, 0, area.boxWidth() / columns, area.boxHeight() / rows};

    // Create a card for each pack. If the player presses the card's button, buy() is called.
    for (const rt::Value& pack : packs) {
        const auto item = area.add(rt::make<SeedPackItem>(pack, [this, pack] { buy(pack); }));

        // Scale the card so that it fits into its place, and centre it there. width() and height() include the new scale.
        item->setScale(std::min(place.width / item->width(), place.height / item->height()));
        item->setPosition(place.centre().x - item->width() / 2, place.centre().y - item->height() / 2);

        // Move on to the next place.
        if (Dim::isPortrait())
            place.y += place.height;
        else
            place.x += place.width;
    }
}

void BuySeedsPopup::onShow() {
    SingletonDialog::onShow();
    FBMNetwork::AppEvent_EVENT_NAME_INITIATED_CHECKOUT();
}

void BuySeedsPopup::onShowCompleteHandler() {
    SingletonDialog::onShowCompleteHandler();
    AttributionTrackerData::track(AttributionTrackerData::payWindow);
}

void BuySeedsPopup::buy(const rt::Value& pack) {
    const bool isAlreadyBuying = InAppPurchaseManger::isPurchaseRunning();
    if (isAlreadyBuying || !NetworkChecker::getInstance().networkAvailable()) return;
    KontagentApiWrapperMobile::instance().trackEvent("bank/buy");
    Connection::buyCoinsPack(rt::Value::record({{"pack_id", pack["id"]}}), &BuySeedsPopup::onGoldCredited);
}

// Called when the player has received the gold that they have bought in this window.
void BuySeedsPopup::onGoldCredited() {
    buySeedsCallBack();
    // If the payment takes too long, the player stops waiting for the order and can choose another pack. Do not close the window
    // then.
    const bool isPlayerWaiting = InAppPurchaseManger::isPurchaseRunning();
    if (isPlayerWaiting) hideIfOpen();
}

void BuySeedsPopup::buySeedsCallBack() {
    KontagentApiWrapperMobile::instance().trackEvent("bank/buydone");
    Connection::GLOBAL_DISPATCHER().dispatch(NetworkEvent::UPDATE_USER);
    if (PellSocApi::isNO() && NetworkChecker::isOnline()) Connection::sendSaveToMobServer();
    // Hide the map's sale button if the player has just used their only chance to buy a pack at a reduced price.
    if (MainPanel::instance) MainPanel::instance->updateActionButtons();
}

void BuySeedsPopup::destruct() {
    const OwnedCallback<> closed = std::exchange(onClosed_, {});
    const rt::Weak<BubbleMain> level = std::exchange(pausedLevel_, {});
    SingletonDialog::destruct();
    if (level) level->startCountdown();
    rt::runGuarded("after the bank", closed);
}

} // namespace hollyfen
