#include "shop/wheel/WheelOfFortuneManager.h"

#include "app/Main.h"
#include "base/GameConstants.h"
#include "base/SharedManager.h"
#include "base/Timestamp.h"
#include "map/MainPanel.h"
#include "runtime/anim/Time.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "shop/billing/InAppPurchaseManger.h"
#include "shop/billing/Product.h"
#include "shop/wheel/WheelDialog.h"
#include "social/PellSocApi.h"
#include "social/mail/GiftContentItemView.h"

namespace hollyfen {
namespace {

constexpr const char *settingsGroup = "wheelOfFortune", *lastSpinTimeKey = "lastWheelTurnTime", *spinFailedKey = "isErrorRolling",
                     *superWheelOpenedKey = "_wasShowedPromo";
constexpr const char* paidSpinKey = "have_failed_try"; // member of the save; true: the player has an unused spin from the store
constexpr int secondsBetweenFreeSpins = Timestamp::DAY;
constexpr int defaultMinLevel = 50, defaultFailCount = 4;

std::string currentPlayerId() { return PellSocApi::network() + "/" + Connection::getUserID(); }

} // namespace

WheelOfFortuneManager& WheelOfFortuneManager::instance() {
    static auto& manager = *new WheelOfFortuneManager;
    return manager;
}

bool WheelOfFortuneManager::canShow() {
    return Main::player.level() > GameConstants::UNLOCK_WHEEL_OF_FORTUNE_LEVEL && !PellSocApi::isNO();
}

bool WheelOfFortuneManager::haveFailedTry() { return Connection::load()[std::string_view(paidSpinKey)].boolean(); }

double WheelOfFortuneManager::getLastTurnTime() {
    return SharedManager::getSetting(settingsGroup, lastSpinTimeKey).number(rt::wallClock() * 1000);
}

double WheelOfFortuneManager::nextFreeSpinTime() { return getLastTurnTime() / 1000 + secondsBetweenFreeSpins; }

// -- the server's record

// Returns nothing if the stored data belong to a player who was logged in before.
rt::Value WheelOfFortuneManager::currentWheelData() const {
    return wheelDataOwner_ == currentPlayerId() ? wheelData_ : rt::Value();
}

// Called when the server has sent data about the wheel of fortune. Stores the data, and updates the wheel and its button on the
// map. `news` contains either all data of the wheel, including its prizes, or only some new values.
void WheelOfFortuneManager::setData(const rt::Value& news) {
    if (!news.isRecord()) return;

    // Delete the old data if `news` replaces all of them, or if they belong to a player who was logged in before.
    const bool isComplete = news.has("prizes"), hasPlayerChanged = wheelDataOwner_ != currentPlayerId();
    if (isComplete || hasPlayerChanged) wheelData_ = rt::Value::record();

    // Store the new values.
    wheelDataOwner_ = currentPlayerId();
    for (const auto& [name, value] : news.members()) wheelData_.set(name, value);

    // Sometimes, the server offers a super wheel with better prizes. The game opens it after a won level, but only once during
    // each offer. If there is no offer now, the game may open the super wheel again during the next offer.
    const bool isSuperWheelOffered = wheelData_["action"].isRecord();
    if (!isSuperWheelOffered) SharedManager::setSetting(settingsGroup, superWheelOpenedKey, false);

    // Show the new data.
    if (WheelDialog::isOpen()) WheelDialog::existingInstance()->refresh();
    if (!MainPanel::instance) return; // the map, which has the button for the wheel, is not open
    MainPanel::instance->setBtnWheelVisible(canShow());
}

// Returns the prizes of the normal wheel of fortune or of the super wheel. The super wheel has better prizes, and the server
// offers it only for some time.
WheelOfFortuneManager::Prizes WheelOfFortuneManager::prizes(Wheel wheel) const {
    const rt::Value wheelData =
        wheel == Wheel::Super ? currentWheelData()["action"] : currentWheelData(); // the server calls the super wheel "action"
    const rt::Value list = wheelData["prizes"];

    // Leave out prizes that this version of the game does not know. Each prize keeps its position in the server's list, because
    // the server uses this position to tell which prize the player has won.
    Prizes knownPrizes;
    for (std::size_t i = 0; i < list.size(); ++i) {
        const Prize prize{int(i), list[i]["name"].text(), list[i]["value"].integer()};
        if (prize.amount > 0 && GiftContentItemView::isKnownItem(prize.name)) knownPrizes.push_back(prize);
    }
    return knownPrizes;
}

// -- spins

void WheelOfFortuneManager::useUp(Spin spin) {
    // The server's response does not always contain the new number of free spins, so reduce the stored number here.
    if (spin == Spin::Free) wheelData_.set("free_tries", freeSpins() - 1);
    if (spin == Spin::Paid) Connection::save(rt::Value::record({{paidSpinKey, false}}));
}

void WheelOfFortuneManager::useUpSpinAndApplyAnswer(Spin spin, const rt::Value& answer) {
    const Connection::SaveTransaction together;
    useUp(spin);
    Connection::parseResponse(answer);
    if (spin == Spin::Free) SharedManager::setSetting(settingsGroup, lastSpinTimeKey, rt::wallClock() * 1000);
    SharedManager::setSetting(settingsGroup, spinFailedKey, false);
}

void WheelOfFortuneManager::onSpinRefused(Spin spin, Wheel wheel, const rt::Value& answer) {
    const Connection::SaveTransaction together;
    setData(answer["wheel_prizes"]);
    // If the super wheel's offer has ended, do not use up the spin, because the player can still use it at the normal wheel.
    if (!prizes(wheel).empty()) useUp(spin);
    Connection::parseResponse(answer);
    Connection::syncPlayerData(); // requests the player's data, because the player may have spent gold on another device
}

void WheelOfFortuneManager::onSpinFailed() { SharedManager::setSetting(settingsGroup, spinFailedKey, true); }

// -- the super wheel

// Calls `check` as soon as the server's data about the wheel of fortune are known. If the server does not answer, `check` is not
// called.
void WheelOfFortuneManager::callWhenWheelDataIsLoaded(std::function<void()> check) {
    if (PellSocApi::isNO()) return; // guests have no wheel
    if (currentWheelData().exists())
        check();
    else
        Connection::updateWheelData({this, std::move(check)}); // requests the data, and then calls `check`
}

bool WheelOfFortuneManager::isLevelForSuperWheel() const {
    return Main::player.level() >= currentWheelData()["action"]["min_level"].integer(defaultMinLevel);
}

bool WheelOfFortuneManager::canOfferSuperWheel() const {
    return !prizes(Wheel::Super).empty() && InAppPurchaseManger::priceOf(Product::WHEEL) && NetworkChecker::isOnline();
}

// Called when the player has won a level. Opens the super wheel, a wheel of fortune with better prizes. The server offers it only
// for some time, and this function opens it only once during this time.
void WheelOfFortuneManager::checkWinLevel() {
    failureCount_ = 0; // `checkFailLevel` counts how often in a row the player has lost a level
    callWhenWheelDataIsLoaded([this] {
        // Do nothing if the player's level is too low, if there is no offer, or if the player has already seen it.
        const bool wasShownInThisOffer = SharedManager::getSetting(settingsGroup, superWheelOpenedKey).boolean();
        if (!isLevelForSuperWheel() || !canOfferSuperWheel() || wasShownInThisOffer) return;

        // Open the super wheel, and remember this.
        SharedManager::setSetting(settingsGroup, superWheelOpenedKey, true);
        WheelDialog::getInstance().showSuperWheel();
    });
}

// Called when the player has lost a level. After several losses of the same level in a row, opens the super wheel, a wheel of
// fortune with better prizes.
// `isRetry`: true if the player immediately plays the level again. This loss also counts, but the wheel must not open now.
void WheelOfFortuneManager::checkFailLevel(int level, bool isRetry) {
    callWhenWheelDataIsLoaded([this, level, isRetry] {
        if (!isLevelForSuperWheel()) return; // the player's level is too low

        // Count how often in a row the player has lost this level.
        const bool isSameLevelAgain = level == failedLevel_;
        failedLevel_ = level;
        failureCount_ = isSameLevelAgain ? failureCount_ + 1 : 1;

        // The server decides after how many losses the super wheel opens.
        const bool hasFailedOftenEnough = failureCount_ >= currentWheelData()["action"]["fails"].integer(defaultFailCount);
        if (!hasFailedOftenEnough || isRetry || !canOfferSuperWheel()) return;

        // Open the super wheel, and begin to count again.
        failureCount_ = 0;
        WheelDialog::getInstance().showSuperWheel();
    });
}

} // namespace hollyfen
