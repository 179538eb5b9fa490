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

// This window appears when the next location on the map is locked. If enough friends help the player, the location opens. Fills
// the part of the window in which the player can ask friends. It contains these buttons:
// - the "plus" button and the ask button: both open the window in which the player chooses friends
// - the login button: replaces the ask button until the player has logged in
void RoadBlockDialog::showAskFriendsOption() {
    setTextOf("or_text_1", LangManager::get("or_text"));
    setTextOf("or_text_2", LangManager::get("or_text"));

    // Show the text "Invite a friend" and its "plus" button. If the player has no friends to invite, the text is half
    // transparent, and addPlusButton() hides the button.
    const bool canInviteFriends = InviteFriendsDialog::canShow();
    setTextOf("desc_text_invite", LangManager::get("desc_text_invite"));
    getChild("desc_text_invite").setAlpha(canInviteFriends ? 1 : unavailableAlpha);
    RoadBlockFriendItem::addPlusButton(getChild<rt::Sprite>("friends_holder"), *this);

    // Show how many friends have helped, for example "1/3".
    const int neededHelpers = LocationList::getUnLocksCount(Main::player.level());
    const std::string helpers = fmt::format("{}/{}", helperCount_, neededHelpers);
    setTextOf("desc_text_spam_friend", LangManager::getText("desc_text_spam_friend", helpers));

    // Show the ask button. It is only available if some friends already play the game.
    Button& ask = onPress("ask_button", LangManager::get("ask_button"), [this] {
        hide();
        SendOpenLocationRequestDialog::getInstance().show();
    });
    if (FriendsManager::instance().appFriends().empty()) {
        ask.setAlpha(unavailableAlpha);
        ask.setTouchable(false);
    }

    // If the player can log in, init() adds the login button to this window, and hides the ask button until the login.
    const auto loginButton = rt::make<SocNetworkButtonMobile>();
    loginButton->init(*this, &ask);
}

// This window appears when the next location on the map is locked. Fills the part of the window in which the player can open the
// location with gold.
void RoadBlockDialog::showPurchaseOption() {
    // Find the price of the opening, which is an item of the shop. Without this item, there is nothing to buy.
    const ShopListItems::Item locationOpening = ShopListItems::getInstance().getBoosterById(ShopListItems::LOCATION);
    setTextOf("desc_text_buy", LangManager::get("desc_text_buy"));
    if (!locationOpening) {
        getChild("buy_button").setVisible(false);
        return;
    }
    keepPriceUpdated(*this, "buy_button", locationOpening); // the price changes when a sale begins or ends

    // When the player taps the button, ask them to confirm the purchase. After the purchase, update the map and close this
    // window.
    onPress("buy_button", LangManager::get("button_buy"), [locationOpening] {
        const auto onBought = [] {
            Map::getInstance().updateMap();
            hideIfOpen();
        };
        PurchaseProofPopUp::instance().askToBuy(*locationOpening, onBought);
    });
}

// This window appears when the next location on the map is locked. The location can open by itself after some time. Shows how
// long the player has to wait.
void RoadBlockDialog::startCountdown() {
    stopLockTimer(); // the previous countdown, if the window is filled again after a rotation of the screen

    // If no timer for the opening is running, the location does not open by itself. Then show no time.
    const int secondsUntilOpening = LocationList::openLockTimer(); // only returns the time; 0: no timer is running
    const bool opensByItself = secondsUntilOpening > 0;
    getChild("wait_text").setVisible(opensByItself);
    if (!opensByItself) return setTextOf("time_text", "");

    // Show the time, and update it every second until it is 0.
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
