#include "shop/SeedsSaleDialog.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/BodyEvent.h"
#include "base/Timestamp.h"
#include "base/lang/LangManager.h"
#include "data/SeedPacksList.h"
#include "notices/StartWindowsManager.h"
#include "notices/SyncDialog.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "shop/ShopParts.h"
#include "shop/billing/InAppPurchaseManger.h"
#include "shop/billing/Product.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <cmath>

namespace hollyfen {

// Called when the player presses the sale button on the map. Opens the window that offers a pack of gold at a reduced price. If
// other windows are open, this function is called again when they have closed.
void SeedsSaleDialog::show() {
    need_to_show = false; // the window need not open by itself any more
    const bool isFirstCall = currentState() == CREATED;
    if (isFirstCall) {
        const bool hasOffer = selectOffer();
        if (!hasOffer) return openNextWindowInstead();
        closeWhenOfferEnds();
    }
    SingletonDialog::show();
}

void SeedsSaleDialog::openNextWindowInstead() {
    destruct(); // destroys this window
    StartWindowsManager::instance().close_window("SeedsSaleDialog");
}

// Called before the window opens. Chooses the pack of gold that the window offers. Returns false if the window cannot open now.
bool SeedsSaleDialog::selectOffer() {
    // The window opens only on the map. It does not open while a spinner blocks the screen, or while the player must choose
    // between the save on this device and the save on the server.
    const bool isPlayerChoosingSave = SyncDialog::isSync;
    const bool isSpinnerShown = LevelLoadingPanel::isSpinnerShown();
    if (!Display::isMap() || isPlayerChoosingSave || isSpinnerShown) return false;

    // The player needs an internet connection. If there is none, networkAvailable() shows a message. Each player can also buy
    // only one such offer.
    if (!NetworkChecker::getInstance().networkAvailable()) return false;
    const bool canPlayerBuyOffer = SeedPacksList::needActionPack();
    if (!canPlayerBuyOffer) return false;

    // Find today's offer and its price at the store.
    offer_ = SeedPacksList::getActionPackByDay();
    const auto price = InAppPurchaseManger::priceOf(Product::dayOfferName(offer_));
    if (!offer_.isRecord() || !price) return false;

    // Store the price, and also the pack's name, which buySaleActionPack() needs.
    price_ = *price;
    offer_.set("pack_name", Product::dayOfferName(offer_));
    return true;
}

// Called when the window opens. Makes sure that the window closes as soon as the player cannot buy the offered pack any more.
void SeedsSaleDialog::closeWhenOfferEnds() {
    // Check this when the player's data has changed, because the player may have bought an offer. Also check it every second,
    // because the offer of the next day may have begun.
    auto& events = Connection::GLOBAL_DISPATCHER();
    events.on(NetworkEvent::UPDATE_USER, this, &SeedsSaleDialog::hideIfOver);
    rt::clock().everySeconds(1, this, [this] { hideIfOver(); });

    // Some offers end at a certain time. Start the countdown for such an offer. It sends an event every second, and another event
    // at the end.
    if (!hasCountdown()) return;
    SeedPacksList::updateActionTimer(offer_);
    events.on(BodyEvent::COINS_ACTION_TICK, this, [this](rt::Event& tick) { showTimeLeft(tick.data.integer()); });
    events.on(BodyEvent::COINS_ACTION_COMPLETE, this, [this] { hideForced(); });
}

// Returns true if the player has already bought a pack at a reduced price, or if the game now offers a different pack.
bool SeedsSaleDialog::isOver() const {
    return !Main::player.canBuyActionCoinsPack() || !offer_.isSameObject(SeedPacksList::getActionPackByDay());
}

void SeedsSaleDialog::hideIfOver() {
    if (isOver()) hideForced();
}

bool SeedsSaleDialog::hasCountdown() const {
    return offer_["day"].integer() == SeedPacksList::FOURTEEN_DAYS && SeedPacksList::timeToShow();
}

// Fills the window that offers a pack of gold at a reduced price.
void SeedsSaleDialog::fillLayout() {
    // Show the title, the amount of gold and a picture of the pack.
    setTextOf("header", LangManager::get("sale_offer_title"));
    setTextOf("amount", offer_["count"].text());
    showPictureIn(*this, "picture", textureOfPack(offer_));

    // Show the old price and the discount. The two prices in `offer_` may be in another currency than the store's price, so use
    // only their ratio. Example: the prices 1 and 4 have the ratio 0.25. If the store's price is 2 €, the old price is 8 €, and
    // the discount is 75 %.
    const double ratio = offer_["price"].number() / offer_["old_price"].number();
    const bool isReduced = ratio > 0 && ratio < 1;
    showOldPrice(*this, isReduced ? price_.formatAmount(price_.amount / ratio) : std::string());
    showDiscount(*this, isReduced ? int(std::lround(100 - 100 * ratio)) : 0);

    // Show how long the offer lasts, or that the player can buy it only once.
    if (hasCountdown())
        showTimeLeft(SeedPacksList::getActionTime(offer_));
    else
        setTextOf("desc_text", LangManager::get("sale_offer_once"));

    // The button shows the store's price.
    onPress("btnBuy", price_.text, [this] { buy(); });
}

void SeedsSaleDialog::showTimeLeft(int seconds) {
    setTextOf("desc_text", LangManager::getText("sale_offer_ends", Timestamp::formatTime(seconds)));
}

void SeedsSaleDialog::buy() {
    if (!isOver() && !InAppPurchaseManger::isPurchaseRunning() && NetworkChecker::getInstance().networkAvailable())
        Connection::buySaleActionPack(offer_);
}

} // namespace hollyfen
