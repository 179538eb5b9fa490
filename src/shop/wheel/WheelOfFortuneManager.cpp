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

constexpr const char *settingsGroup = "wheelOfFortune", *lastTurnKey = "lastWheelTurnTime", *errorRollingKey = "isErrorRolling",
                     *promoShownKey = "_wasShowedPromo";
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
    return SharedManager::getSetting(settingsGroup, lastTurnKey).number(rt::wallClock() * 1000);
}

double WheelOfFortuneManager::nextFreeSpinTime() { return getLastTurnTime() / 1000 + secondsBetweenFreeSpins; }

// -- the server's record

rt::Value WheelOfFortuneManager::data() const { return dataOwner_ == currentPlayerId() ? data_ : rt::Value(); }

// `news` is the record "wheel_prizes" from the server. If it has no member `prizes`, it contains only the members that have
// changed.
void WheelOfFortuneManager::setData(const rt::Value& news) {
    if (!news.isRecord()) return;
    const bool isComplete = news.has("prizes");
    if (isComplete || !data().exists()) data_ = rt::Value::record();
    dataOwner_ = currentPlayerId();
    for (const auto& [name, value] : news.members()) data_.set(name, value);
    const bool hasSuperWheelOffer = data_["action"].isRecord();
    if (!hasSuperWheelOffer) SharedManager::setSetting(settingsGroup, promoShownKey, false); // for the next offer

    if (WheelDialog::isOpen()) WheelDialog::existingInstance()->refresh();
    if (!MainPanel::instance) return;
    MainPanel::instance->setBtnWheelVisible(canShow());
}

WheelOfFortuneManager::Prizes WheelOfFortuneManager::prizes(Wheel wheel) const {
    const rt::Value wheelData = wheel == Wheel::Super ? data()["action"] : data();
    const rt::Value list = wheelData["prizes"];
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
    if (spin == Spin::Free) data_.set("free_tries", freeSpins() - 1);
    if (spin == Spin::Paid) Connection::save(rt::Value::record({{paidSpinKey, false}}));
}

void WheelOfFortuneManager::onPrizeWon(Spin spin, const rt::Value& answer) {
    const Connection::SaveTransaction together;
    useUp(spin);
    Connection::parseResponse(answer);
    if (spin == Spin::Free) SharedManager::setSetting(settingsGroup, lastTurnKey, rt::wallClock() * 1000);
    SharedManager::setSetting(settingsGroup, errorRollingKey, false);
}

void WheelOfFortuneManager::onSpinRefused(Spin spin, Wheel wheel, const rt::Value& answer) {
    const Connection::SaveTransaction together;
    setData(answer["wheel_prizes"]);
    // If the super wheel's offer has ended, do not use up the spin, because the player can still use it at the normal wheel.
    if (!prizes(wheel).empty()) useUp(spin);
    Connection::parseResponse(answer);
    Connection::syncPlayerData(); // requests the player's data, because the player may have spent gold on another device
}

void WheelOfFortuneManager::onSpinFailed() { SharedManager::setSetting(settingsGroup, errorRollingKey, true); }

// -- the super wheel

void WheelOfFortuneManager::callWhenWheelDataIsLoaded(std::function<void()> check) {
    if (PellSocApi::isNO()) return; // guests have no wheel
    if (data().exists())
        check();
    else
        Connection::updateWheelData({this, std::move(check)});
}

bool WheelOfFortuneManager::isLevelForSuperWheel() const {
    return Main::player.level() >= data()["action"]["min_level"].integer(defaultMinLevel);
}

bool WheelOfFortuneManager::canOfferSuperWheel() const {
    return !prizes(Wheel::Super).empty() && InAppPurchaseManger::priceOf(Product::WHEEL) && NetworkChecker::isOnline();
}

// Called when the player has won a level. Opens the super wheel, but only once during each offer.
void WheelOfFortuneManager::checkWinLevel() {
    failureCount_ = 0; // `checkFailLevel` counts how often in a row the player has lost a level
    callWhenWheelDataIsLoaded([this] {
        const bool wasShownInThisOffer = SharedManager::getSetting(settingsGroup, promoShownKey).boolean();
        if (!isLevelForSuperWheel() || !canOfferSuperWheel() || wasShownInThisOffer) return;
        SharedManager::setSetting(settingsGroup, promoShownKey, true);
        WheelDialog::getInstance().showSuperWheel();
    });
}

// Called when the player has lost a level. Opens the super wheel if the player has lost the same level several times in a row.
// `isRetry`: true if the player immediately plays the level again. This loss also counts, but the wheel must not open now.
void WheelOfFortuneManager::checkFailLevel(int level, bool isRetry) {
    callWhenWheelDataIsLoaded([this, level, isRetry] {
        if (!isLevelForSuperWheel()) return;
        const bool isSameLevelAgain = level == failedLevel_;
        failedLevel_ = level;
        failureCount_ = isSameLevelAgain ? failureCount_ + 1 : 1;
        const bool hasFailedOftenEnough = failureCount_ >= data()["action"]["fails"].integer(defaultFailCount);
        if (!hasFailedOftenEnough || isRetry || !canOfferSuperWheel()) return;
        failureCount_ = 0;
        WheelDialog::getInstance().showSuperWheel();
    });
}

} // namespace hollyfen
