#include "shop/wheel/WheelDialog.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/GuiEvent.h"
#include "base/Timestamp.h"
#include "base/lang/LangManager.h"
#include "base/lang/TextKey.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "notices/StartWindowsManager.h"
#include "runtime/anim/Time.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "server/PlayerSave.h"
#include "server/services/GP.h"
#include "shop/BuySeedsPopup.h"
#include "shop/ShopParts.h"
#include "shop/billing/InAppPurchaseManger.h"
#include "shop/billing/Product.h"
#include "shop/wheel/FortuneWheel.h"
#include "shop/wheel/WheelOfFortunePopup.h"
#include "social/mail/GiftContentItemView.h"
#include "toolkit/buttons/ButtonWithPrice.h"

#include <algorithm>

namespace hollyfen {
namespace {

using Manager = WheelOfFortuneManager;

constexpr int reportedGoldAmount = 10000;
// The game asks the server for the free spin as soon as the spin should be available. If the server's clock is slow, the server
// says no. The game then asks again after this number of seconds.
constexpr double secondsBetweenRequests = 60;

Manager& wheelManager() { return Manager::instance(); }

// Returns true if the player has bought a spin in the store and has not used it yet, for example because the first try has
// failed.
bool hasUnusedPaidSpin() { return Manager::haveFailedTry(); }

// Called when a spin of the wheel of fortune has ended, or when the wheel's window is destroyed. The map does not update the
// player's gold and lives during a spin. So update them now.
void endSpin() {
    if (!WheelDialog::isRoll) return; // no spin is running
    WheelDialog::isRoll = false;
    Display::dispEvent(GuiEvent::UI_UPDATE_USER); // the map listens for this event
}

rt::Value wheelRequest(const char* action) {
    return rt::Value::record({{"w_data", rt::json::write(rt::Value::record({{"action", action}}))}});
}

// Loads the player's gold, lives and boosters again, and then the data of the wheel. `onLoaded` receives the wheel's data.
void reloadPlayerAndWheelData(OwnedCallback<> onFailed, OwnedCallback<const rt::Value&> onLoaded) {
    // After a lost response, Connection loads the player's data by itself before it sends the next command.
    Connection::sendWheelCommand(wheelRequest("update"), std::move(onFailed), std::move(onLoaded));
}

// Returns how much the player already has of a prize: the amount of gold, the number of lives or the number of boosters.
int ownedAmountOf(const Manager::Prize& prize) {
    if (prize.isGold()) return Main::player.coins();
    const auto booster = GiftContentItemView::findBooster(prize.name);
    if (!booster) return Main::player.life;
    return PlayerSave::boosterEntry(UserBoosters::list(), booster->numericId())["count"].integer();
}

// Returns the name of the event that reports this prize to the server. Null: the prize is not reported.
const char* promoEventOf(const Manager::Prize& prize) {
    if (prize.isGold()) return prize.amount == reportedGoldAmount ? Manager::WHEEL_PROMO_COINS : nullptr;
    const auto item = GiftContentItemView::findBooster(prize.name);
    if (!item) return nullptr;
    return item->type() == Booster::TYPE_VIP ? Manager::WHEEL_PROMO_VIP : Manager::WHEEL_PROMO_BOOSTER;
}

} // namespace

// -- opening and closing

void WheelDialog::addToShow() {
    if (open(Wheel::Normal)) return;
    Connection::updateWheelData([] { // requests the prizes
        if (Display::isMap()) getInstance().open(Wheel::Normal);
    });
}

void WheelDialog::showNow() {
    if (!open(Wheel::Normal)) StartWindowsManager::instance().close_window("WheelDialog");
}

void WheelDialog::showSuperWheel() { open(Wheel::Super); }

// Opens the window with the wheel of fortune. Returns false if the game does not know the wheel's prizes yet. `wanted`: the
// normal wheel, or the super wheel with better prizes. If the player has already paid for a spin, they get the super wheel if
// possible.
bool WheelDialog::open(Wheel wanted) {
    const bool isAlreadyOpen = currentState() != CREATED;
    if (isAlreadyOpen) return true;

    // Choose the wheel. Without prizes, destroy the window before the player sees it.
    chooseWheelAndPrizes(wanted);
    if (prizes_.empty()) {
        destruct();
        return false;
    }

    // Show the window. Each second, it updates the time until the next free spin.
    nextFreeSpinTime_ = Manager::nextFreeSpinTime();
    rt::clock().everySeconds(1, this, [this] { onSecond(); });
    show();

    // Ask the server for the current data of the super wheel, which it calls "action". The answer updates the window.
    if (isSuperWheel()) Connection::sendWheelCommand(wheelRequest("update_action"));
    return true;
}

void WheelDialog::chooseWheelAndPrizes(Wheel wanted) {
    shownWheel_ = wanted;
    // If the player has an unused spin from the store, show the super wheel if possible. The store usually sells spins only for
    // the super wheel.
    if (hasUnusedPaidSpin()) shownWheel_ = wheelManager().prizes(Wheel::Super).empty() ? Wheel::Normal : Wheel::Super;
    prizes_ = wheelManager().prizes(shownWheel_);
}

void WheelDialog::onShow() {
    SingletonDialog::onShow();
    trackPromo(Manager::WHEEL_PROMO_SHOW);
}

void WheelDialog::onCloseTriggeredHandler() {
    if (!isRoll) SingletonDialog::onCloseTriggeredHandler();
}

void WheelDialog::hide() {
    if (!isRoll) SingletonDialog::hide();
}

void WheelDialog::destruct() {
    if (existingInstance() == this) endSpin();
    SingletonDialog::destruct();
}

// -- content

// Fills the window with the wheel of fortune. Called when the window opens, and when it must be built again, for example because
// the screen was rotated.
void WheelDialog::fillLayout() {
    // Show the title and the wheel. The wheel has the same position as after the last spin.
    setTextOf("header", LangManager::get(isSuperWheel() ? "wheel_action_title" : "wheel_title"));
    wheel_ = getChild<rt::Sprite>("wheel").add(rt::make<FortuneWheel>(prizes_, wheelRotation_)).get();

    // Prepare the three buttons: for a free or paid spin, for a spin that costs gold, and for a spin that costs real money.
    // updateGoldAndButtons() shows only one of them.
    onPress("btnSpin", LangManager::get("wheel_spin"), [this] { onSpinButton(); });
    onPress("btnGold", LangManager::get("wheel_spin"), [this] { onSpinButton(); });
    onPress("btnStore", [this] { onSpinButton(); });
    updateGoldAndButtons();

    // If a spin is running, the new wheel must continue it. If the server has already chosen the prize, the wheel must stop
    // there.
    if (isRoll) wheel_->start();
    if (wonPrizeIndex_) turnToPrize();
}

// Updates the window with the wheel of fortune. Called every second, and also when the server has sent new data about the wheel.
void WheelDialog::refresh() {
    // Change nothing during a spin, or while the window is closing. Also change nothing while the player is paying for a spin of
    // the super wheel. They must see the super wheel until the end, even if its offer ends.
    const bool isPayingForSuperWheel = isSuperWheel() && InAppPurchaseManger::isPurchaseRunning();
    if (isRoll || isClosingOrClosed() || isPayingForSuperWheel) return;

    // Get the current prizes.
    const Manager::Prizes previousPrizes = prizes_;
    chooseWheelAndPrizes(shownWheel_);
    if (prizes_.empty()) return hide(); // for example because the super wheel's offer has ended

    // If the prizes have changed, build the window again with a new wheel. Otherwise, only update the buttons.
    if (prizes_ == previousPrizes)
        updateGoldAndButtons();
    else
        rebuildWindow();
}

WheelDialog::Offer WheelDialog::findOffer() const {
    if (!isSuperWheel() && wheelManager().freeSpins() > 0) return Offer::FreeSpin;
    if (hasUnusedPaidSpin()) return Offer::PaidSpin;
    if (!isSuperWheel() && wheelManager().spinPrice() > 0) return Offer::SpinForGold;
    return InAppPurchaseManger::priceOf(Product::WHEEL) ? Offer::SpinFromStore : Offer::NoSpin;
}

// Shows the player's gold, and the button for the spin that they can get now. Hides all buttons while the wheel turns.
void WheelDialog::updateGoldAndButtons() {
    // Find out which spin the player can get, and how much gold they have. Do not do this while the wheel turns. The player's
    // gold may then already contain the prize, but the player must not see the prize yet.
    if (!isRoll) {
        offer_ = findOffer();
        shownGold_ = Main::player.coins();
    }

    // Show the gold, and write the prices on the buttons.
    showGold(*this, shownGold_);
    getChild<ButtonWithPrice>("btnGold").setPrice(std::to_string(wheelManager().spinPrice()));
    if (const auto price = InAppPurchaseManger::priceOf(Product::WHEEL))
        setTextOf("btnStore", LangManager::get("wheel_spin") + "  " + price->text);

    // Show only the right button. PaidSpin means that the player has already bought a spin at the store. SpinForGold and
    // SpinFromStore mean that the player must still pay, with gold or with real money.
    getChild("btnSpin").setVisible(!isRoll && (offer_ == Offer::FreeSpin || offer_ == Offer::PaidSpin));
    getChild("btnGold").setVisible(!isRoll && offer_ == Offer::SpinForGold);
    getChild("btnStore").setVisible(!isRoll && offer_ == Offer::SpinFromStore);

    // The player cannot close the window while the wheel turns.
    getChild("close_button").setVisible(!isRoll);
    showHint(); // a short text about the offer
}

const char* WheelDialog::hintTextKey() const {
    if (isRoll) return "wheel_turning"_text;
    if (offer_ == Offer::FreeSpin) return "wheel_free"_text;
    if (offer_ == Offer::PaidSpin) return "wheel_paid"_text;
    return isSuperWheel() ? "wheel_action_text"_text : "wheel_next_free"_text;
}

// The hint "wheel_next_free" contains the time until the next free spin. But if the player cannot get any spin now, the window
// shows this time in large letters in place of the button.
void WheelDialog::showHint() {
    const bool mustPlayerWait = !isRoll && offer_ == Offer::NoSpin;
    const std::string time = Timestamp::formatTime(nextFreeSpinTime_ - rt::wallClock()), noTime;
    setTextOf("hint", LangManager::getText(hintTextKey(), mustPlayerWait ? noTime : time));
    setTextOf("time", mustPlayerWait && !isSuperWheel() ? time : noTime); // the super wheel has no free spins
}

void WheelDialog::onSecond() {
    refresh(); // the game may just have credited a spin that the player has bought at the store
    const bool canHaveNewFreeSpin = !isSuperWheel() && !isRoll && offer_ != Offer::FreeSpin;
    if (!canHaveNewFreeSpin || rt::wallClock() < std::max(nextFreeSpinTime_, nextRequestTime_)) return;
    nextRequestTime_ = rt::wallClock() + secondsBetweenRequests;
    Connection::updateWheelData();
}

// -- a spin

// Called when the player presses the button for a spin. Also called when they have just bought a spin at the store.
void WheelDialog::onSpinButton() {
    // Do nothing while the wheel turns, while the last prize is still shown, or without an internet connection.
    if (isRoll || WheelOfFortunePopup::existingInstance() || !NetworkChecker::getInstance().networkAvailable()) return;

    // Start the spin that the button offers. If necessary, the player must pay first.
    switch (offer_) {
    case Offer::FreeSpin: return spin(Spin::Free);
    case Offer::PaidSpin: return spin(Spin::Paid); // already bought at the store
    case Offer::SpinForGold:
        if (Connection::canAfford(wheelManager().spinPrice())) return spin(Spin::ForGold);
        return BuySeedsPopup::getInstance().show(); // too little gold: opens the window that sells gold
    case Offer::SpinFromStore: return buyInStore(); // costs real money
    case Offer::NoSpin: return;                     // the player cannot get a spin now
    }
}

// Updates the window when the player has paid for a spin. If the super wheel's offer has ended during the payment, shows the
// normal wheel.
void WheelDialog::updateAfterPayment() {
    // refresh() shows the super wheel whenever possible. But do not take the normal wheel away from a player who has paid for it.
    if (isSuperWheel())
        refresh();
    else
        updateGoldAndButtons();
}

// Called when the player wants to buy a spin for real money. Lets them pay at the device's app store, and then starts the spin.
void WheelDialog::buyInStore() {
    // Called when the player has paid.
    const OwnedCallback<> paid(this, [this] {
        trackPromo(Manager::WHEEL_PROMO_BUY); // for the statistics
        updateAfterPayment();
        const bool canSpin = hasUnusedPaidSpin() && !isClosingOrClosed();
        if (canSpin) onSpinButton(); // starts the spin, so that the player need not press the button again
    });

    // Called when the purchase has failed. The offer may have changed in the meantime, so update the window.
    const OwnedCallback<> failed(this, [this] { refresh(); });

    // Start the purchase.
    InAppPurchaseManger::buy(
        rt::Value::record({{"itemName", Product::WHEEL}}), [paid](const std::string&) { paid(); },
        [failed](const std::string&) { failed(); });
}

// Starts a spin of the wheel. The wheel turns until the server has chosen the prize. `kind`: a free spin, a spin for gold, or a
// spin that the player has bought at the store.
void WheelDialog::spin(Spin kind) {
    // Until the spin has ended, the player cannot close the window or start another spin.
    isRoll = true;

    // Show at once that the player has paid, although the server takes the gold later.
    if (kind == Spin::ForGold) shownGold_ -= wheelManager().spinPrice();

    // Store how much gold, lives and boosters the player has now. If the server's answer is lost, a comparison with these amounts
    // shows what the player has won.
    rememberOwnedItems();

    // Let the wheel turn.
    updateGoldAndButtons(); // the buttons are invisible while `isRoll` is true
    wheel_->start();

    // Ask the server for a prize. `action` says whether the player pays with gold, and which wheel is turning.
    const char* const action = kind == Spin::ForGold ? "buy" : isSuperWheel() ? "roll_action" : "roll";
    Connection::sendWheelCommand(wheelRequest(action), {this, [this, kind] { onSpinAnswerLost(kind); }},
                                 {this, [this, kind](const rt::Value& answer) { onSpinAnswer(kind, answer); }});
}

// Stores how much the player has of each prize before they win one. If the response to the spin is lost, findReceivedPrize() uses
// these amounts to find out which prize the player has won.
void WheelDialog::rememberOwnedItems() {
    ownedAmountsBeforeSpin_.clear();
    for (const Manager::Prize& prize : prizes_)
        ownedAmountsBeforeSpin_.push_back(prize.isGold() ? shownGold_ : ownedAmountOf(prize));
}

// Called when the server has answered a spin of the wheel of fortune. The wheel is still turning.
void WheelDialog::onSpinAnswer(Spin kind, const rt::Value& answer) {
    const std::optional<std::size_t> prizeIndex = readPrizeIndex(answer);
    if (!prizeIndex) return onSpinRefused(kind, answer);
    isLastPrizeUnknown_ = false;
    onPrizeWon(kind, *prizeIndex, answer);
}

// Called when the server has refused a spin, for example because no free spins are left.
void WheelDialog::onSpinRefused(Spin kind, const rt::Value& answer) {
    // The player may have won a prize with the previous spin, without knowing it: the server's answer was lost. If the player now
    // has more gold, lives or boosters than before, this is the prize. Let the wheel stop at it.
    if (isLastPrizeUnknown_) {
        const std::optional<std::size_t> previousPrize = findReceivedPrize(answer);
        isLastPrizeUnknown_ = false;
        if (previousPrize) return onPrizeWon(kind, *previousPrize, answer);
    }

    // The answer can contain new data about the wheel, for example the number of free spins. Store these data.
    if (answer["wheel_prizes"].isRecord()) wheelManager().onSpinRefused(kind, shownWheel_, answer);

    // Stop the wheel, and ask the player to try again.
    stopWheelWithMessage("wheel_stuck"_text);
}

// Called when the game knows which prize the player has won. The wheel is still turning. `news`: the server's latest data about
// the player and the wheel.
void WheelDialog::onPrizeWon(Spin kind, std::size_t prizeIndex, const rt::Value& news) {
    // Let the wheel stop at the prize. After that, showPrize() shows the prize.
    wonPrizeIndex_ = prizeIndex;
    turnToPrize();

    // Update the player's data, which now contains the prize.
    wheelManager().useUpSpinAndApplyAnswer(kind, news);

    // Count the spin for the quests of the device's game services. Free spins do not count. Also report the prize for the
    // statistics.
    if (kind != Spin::Free) GP::incrementQuestData(GP::WHEEL_ROLL_QUEST, 1);
    trackPromo(promoEventOf(prizes_[prizeIndex]));

    // If this was a free spin, the time of the next free spin has changed.
    nextFreeSpinTime_ = Manager::nextFreeSpinTime();
}

// Called if the server's answer to a spin was lost, for example because of a bad connection. The server may have given the player
// a prize anyway. To find this out, loads the player's data again.
void WheelDialog::onSpinAnswerLost(Spin kind) {
    isLastPrizeUnknown_ = true;
    const auto loaded = [this, kind](const rt::Value& wheelData) { onPlayerDataReloaded(kind, wheelData); };
    const auto failed = [this] { stopWheelWithMessage("wheel_lost"_text); }; // the data could not be loaded either
    reloadPlayerAndWheelData({this, failed}, {this, loaded});
}

// Called when the server's answer to a spin was lost, and the player's data were loaded again. Finds out whether the player has
// won a prize. `wheelData`: the server's latest data about the wheel
void WheelDialog::onPlayerDataReloaded(Spin kind, const rt::Value& wheelData) {
    // If the player now has more gold, lives or boosters than before the spin, they have won a prize. Let the wheel stop at it.
    const std::optional<std::size_t> prizeIndex = findReceivedPrize(wheelData);
    if (prizeIndex) {
        isLastPrizeUnknown_ = false;                     // the game has found the prize
        return onPrizeWon(kind, *prizeIndex, wheelData); // also stores `wheelData`
    }

    // The player has not received a prize yet. Store the data, and ask the player to try again.
    Connection::parseResponse(wheelData);
    stopWheelWithMessage("wheel_stuck"_text);
}

// Returns the prize that the server's response names, or nothing if it names none.
std::optional<std::size_t> WheelDialog::readPrizeIndex(const rt::Value& answer) const {
    const double serverIndex = answer["wheel_prizes"]["prize"].number(-1);
    const auto namedPrize = std::ranges::find(prizes_, serverIndex, &Manager::Prize::index);
    if (namedPrize == prizes_.end()) return {};
    return std::size_t(namedPrize - prizes_.begin());
}

// Returns the prize by whose amount the player's gold, lives or boosters have increased since the spin began. If the wheel
// contains the same prize twice, only the server's answer can tell which one it is.
std::optional<std::size_t> WheelDialog::findReceivedPrize(const rt::Value& answer) const {
    for (std::size_t i = 0; i < prizes_.size(); ++i)
        if (ownedAmountOf(prizes_[i]) - ownedAmountsBeforeSpin_[i] == prizes_[i].amount)
            return readPrizeIndex(answer).value_or(i);
    return {};
}

void WheelDialog::stopWheelWithMessage(const char* textKey) {
    endSpin();
    wheel_->stopWithoutPrize();
    Manager::onSpinFailed();
    showFailureMessage(textKey);
    refresh(); // the super wheel's offer may have ended
}

void WheelDialog::turnToPrize() {
    wheel_->stopAtPrize(*wonPrizeIndex_, [this] { showPrize(); });
}

void WheelDialog::showPrize() {
    endSpin();
    wheelRotation_ = wheel_->turns();
    const std::size_t index = *wonPrizeIndex_;
    wonPrizeIndex_.reset();
    WheelOfFortunePopup::getInstance().showPrize(prizes_[index]);
    updateGoldAndButtons();
}

void WheelDialog::trackPromo(const char* event) const {
    if (isSuperWheel() && event) Connection::trackEvent(event);
}

} // namespace hollyfen
