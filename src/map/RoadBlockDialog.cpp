#include "map/RoadBlockDialog.h"

#include "app/Main.h"
#include "base/lang/LangManager.h"
#include "data/LocationList.h"
#include "data/ShopListItems.h"
#include "map/Map.h"
#include "map/RoadBlockFriendItem.h"
#include "shop/PurchaseProofPopUp.h"
#include "shop/ShopParts.h"
#include "social/FriendsManager.h"
#include "social/Login.h"
#include "social/SocNetworkButtonMobile.h"
#include "social/mail/InviteFriendsDialog.h"
#include "social/mail/SendOpenLocationRequestDialog.h"
#include "toolkit/buttons/Button.h"

namespace hollyfen {
namespace {

constexpr double unavailableAlpha = 0.5; // for an option that is not available to the player

} // namespace

void RoadBlockDialog::initAndShow(const rt::Value& unlocks) {
    helperCount_ = int(unlocks.items().size());
    show();
}

std::string RoadBlockDialog::parseUIClass() const {
    return Login::isPossible() ? byOrientation("RoadBlockDialogMobilePort", "RoadBlockDialogMobile") : "RoadBlockDialogGuest";
}

void RoadBlockDialog::fillLayout() {
    setTextOf("header", LangManager::get("obstacle"));
    setTextOf("desc_text", LangManager::get("ask_or_buy_level"));
    setTextOf("wait_text", LangManager::get("wait_open_location"));
    showPurchaseOption();
    if (hasChild("ask_button")) showAskFriendsOption(); // the button is missing if the player cannot log in to a social network
    startCountdown();
}

void RoadBlockDialog::showAskFriendsOption() {
    setTextOf("or_text_1", LangManager::get("or_text"));
    setTextOf("or_text_2", LangManager::get("or_text"));
    setTextOf("desc_text_invite", LangManager::get("desc_text_invite"));
    getChild("desc_text_invite").setAlpha(InviteFriendsDialog::canShow() ? 1 : unavailableAlpha);
    RoadBlockFriendItem::addTo(getChild<rt::Sprite>("friends_holder"), *this);

    const int neededHelpers = LocationList::getUnLocksCount(Main::player.level());
    const std::string helpers = fmt::format("{}/{}", helperCount_, neededHelpers);
    setTextOf("desc_text_spam_friend", LangManager::getText("desc_text_spam_friend", helpers));
    Button& ask = onPress("ask_button", LangManager::get("ask_button"), [this] {
        hide();
        SendOpenLocationRequestDialog::getInstance().show();
    });
    if (FriendsManager::instance().appFriends().empty()) {
        ask.setAlpha(unavailableAlpha);
        ask.setTouchable(false);
    }
    // For a guest, a login button replaces the button `ask` until the player has logged in.
    rt::make<SocNetworkButtonMobile>()->init(*this, &ask);
}

void RoadBlockDialog::showPurchaseOption() {
    const ShopListItems::Item locationOpening = ShopListItems::getInstance().getBoosterById(ShopListItems::LOCATION);
    setTextOf("desc_text_buy", LangManager::get("desc_text_buy"));
    if (!locationOpening) {
        getChild("buy_button").setVisible(false);
        return;
    }
    keepPriceUpdated(*this, "buy_button", locationOpening);
    onPress("buy_button", LangManager::get("button_buy"), [locationOpening] {
        const auto onBought = [] {
            Map::getInstance().updateMap();
            hideIfOpen();
        };
        PurchaseProofPopUp::instance().askToBuy(*locationOpening, onBought);
    });
}

void RoadBlockDialog::startCountdown() {
    stopLockTimer();
    const int secondsUntilOpening = LocationList::openLockTimer();
    const bool opensByItself = secondsUntilOpening > 0;
    getChild("wait_text").setVisible(opensByItself);
    if (!opensByItself) return setTextOf("time_text", "");
    secondsLeft_ = secondsUntilOpening - 1; // one second less, so that the player sees 0 before the location opens
    showTimeLeft();
    if (secondsLeft_ == 0) return;
    const auto countDown = [this] {
        --secondsLeft_;
        showTimeLeft();
    };
    countdownTimer_ = rt::timers().everyMilliseconds(1000, this, countDown, /*times=*/secondsLeft_);
}

void RoadBlockDialog::showTimeLeft() { setTextOf("time_text", LangManager::getSimpleDateString(secondsLeft_)); }

} // namespace hollyfen
