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

void SeedsSaleDialog::show() {
    need_to_show = false; // the window need not open by itself any more
    const bool isFirstCall = currentState() == CREATED;
    if (isFirstCall) {
        const bool hasOffer = selectOffer();
        if (!hasOffer) {
            // Destroy this window, and let the next window in the queue of start windows open.
            destruct();
            return StartWindowsManager::instance().close_window("SeedsSaleDialog");
        }
        closeWhenOver();
    }
    SingleDialog::show();
}

// Selects the pack that the window offers. Returns false if the window cannot open now.
bool SeedsSaleDialog::selectOffer() {
    const bool isPlayerChoosingSave = SyncDialog::isSync; // between the save on this device and the save on the server
    const bool isSpinnerShown = LevelLoadingPanel::shownWithoutCook;
    if (!Display::isMap() || isPlayerChoosingSave || isSpinnerShown) return false;
    if (!NetworkChecker::getInstance().networkAvailable()) return false;
    const bool canPlayerBuyOffer = SeedPacksList::needActionPack(); // false if the player has already bought such an offer
    if (!canPlayerBuyOffer) return false;

    offer_ = SeedPacksList::getActionPackByDay();
    const auto price = InAppPurchaseManger::priceOf(Product::nameOfDayOffer(offer_));
    if (!offer_.isRecord() || !price) return false;
    price_ = *price;
    offer_.set("pack_name", Product::nameOfDayOffer(offer_)); // buySaleActionPack() needs this name
    return true;
}

void SeedsSaleDialog::closeWhenOver() {
    auto& events = Connection::GLOBAL_DISPATCHER();
    events.on(NetworkEvent::UPDATE_USER, this, &SeedsSaleDialog::hideIfOver); // the player may have bought an offer
    rt::clock().everySeconds(1, this, [this] { hideIfOver(); });              // the offer of the next day may have begun
    if (!hasCountdown()) return;
    SeedPacksList::updateActionTimer(offer_); // starts the countdown, which dispatches the next two events
    events.on(BodyEvent::COINS_ACTION_TICK, this, [this](rt::Event& tick) { showTimeLeft(tick.data.integer()); });
    events.on(BodyEvent::COINS_ACTION_COMPLETE, this, [this] { hideForced(); }); // the countdown has ended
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

void SeedsSaleDialog::fillLayout() {
    setTextOf("header", LangManager::get("sale_offer_title"));
    setTextOf("amount", offer_["count"].text());
    showPictureIn(*this, "picture", packTexture(offer_));
    // The two prices in `offer_` are only used for their ratio, because the store may charge another currency.
    const double ratio = offer_["price"].number() / offer_["old_price"].number();
    const bool isReduced = ratio > 0 && ratio < 1;
    showOldPrice(*this, isReduced ? price_.formatAmount(price_.amount / ratio) : std::string());
    showDiscount(*this, isReduced ? int(std::lround(100 - 100 * ratio)) : 0);
    if (hasCountdown())
        showTimeLeft(SeedPacksList::getActionTime(offer_));
    else
        setTextOf("desc_text", LangManager::get("sale_offer_once"));
    onPress("btnBuy", price_.text, [this] { buy(); });
}

void SeedsSaleDialog::showTimeLeft(int seconds) {
    setTextOf("desc_text", LangManager::getText("sale_offer_ends", Timestamp::formatTime(seconds)));
}

void SeedsSaleDialog::buy() {
    if (!isOver() && !InAppPurchaseManger::hasRunningOrder() && NetworkChecker::getInstance().networkAvailable())
        Connection::buySaleActionPack(offer_);
}

} // namespace hollyfen
