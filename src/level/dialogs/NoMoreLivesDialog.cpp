#include "level/dialogs/NoMoreLivesDialog.h"

#include "app/Display.h"
#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "base/lang/LangManager.h"
#include "data/Booster.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "level/dialogs/ItemPicture.h"
#include "level/dialogs/SocialButtons.h"
#include "level/dialogs/boss/SelectBossDamage.h"
#include "map/MainPanel.h"
#include "map/Map.h"
#include "minesweeper/MinerManager.h"
#include "minesweeper/dialogs/MinerDialog.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "shop/PurchaseProofPopUp.h"
#include "shop/ShopParts.h"
#include "social/Login.h"
#include "social/mail/SendAskLifeRequestDialog.h"
#include "toolkit/buttons/Button.h"

namespace hollyfen {
namespace {

constexpr int heartCount = 5;
constexpr const char* amuletIcon = "icon_amuletOfLife";

ShopListItems::Item shopItem(int id) { return ShopListItems::getInstance().getBoosterById(id); }
bool hasAmuletOfLife() { return UserBoosters::hasAmulet(std::to_string(ShopListItems::AMULET_OF_LIFE)); }
bool hasFewerThanMaxLives() { return Main::player.life < Main::player.max_life; }

} // namespace

// -- content

// Called when the dialog is created. It shows the player's lives as hearts. This function keeps the hearts up to date.
void NoMoreLivesDialog::onCreated() {
    SingletonDialog::onCreated();

    // Update the hearts when the player's data has changed, for example after a purchase.
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::UPDATE_USER, this, &NoMoreLivesDialog::showLives);

    // Also update the hearts every second, because lives come back after some time. updateLivesFromSave() adds these lives. On
    // the map, the life counter already calls it.
    rt::clock().everySeconds(1, this, [this] {
        if (Display::isGame()) Map::updateLivesFromSave();
        showLives();
    });
}

// Fills the dialog in which a player without lives can get new ones. Called before the dialog appears, and again when the screen
// was rotated.
void NoMoreLivesDialog::fillLayout() {
    // Offer to buy all lives at once, for example "5 lives at once".
    setTextOf("header", LangManager::get("no_lives"));
    setTextOf("desc_text", std::to_string(Main::player.max_life) + " " + LangManager::get("five_lives"));
    onPress("buy_button", LangManager::get("proof_purchase_lives"), [this] { onBuy(); });
    keepPriceUpdated(*this, "buy_button", shopItem(ShopListItems::LIFE));

    // Also offer to ask friends for a life. This is only possible with an internet connection. If there is none, tell the player,
    // but do not repeat the message when the screen was rotated.
    const bool isFirstCall = !wasFilledBefore_;
    wasFilledBefore_ = true;
    const bool canHaveFriends = Login::isPossible(), isOnline = NetworkChecker::isOnline();
    if (canHaveFriends && !isOnline && isFirstCall) NetworkChecker::showNoNetwork();
    const bool canAskFriends = canHaveFriends && isOnline;
    setTextOf("desc_text_2", LangManager::get(canAskFriends ? "why_buy_lives" : "why_buy_lives_alone"));
    onPress("ask_button", LangManager::get("button_ask_friends"), [this] { onAsk(); }).setVisible(canAskFriends);

    fillOffer();                 // the amulet of life
    areButtonsDisabled_ = false; // the buttons are new, so they are enabled
    showLives();                 // as hearts; also disables the buttons if the player has all lives
}

// Shows the player's lives as a row of five hearts. Called every second, and whenever the number of lives may have changed.
void NoMoreLivesDialog::showLives() {
    // If the player can have 5 lives, each heart stands for one life. With the amulet of life, they can have 8 lives. Then the
    // hearts appear at 1, 3, 5, 7 and 8 lives.
    const double livesBetweenHearts = (Main::player.max_life - 1) / (heartCount - 1.0); // 1 or 1.75
    for (int heart = 1; heart <= heartCount; ++heart) {
        const double neededLives = 1 + (heart - 1) * livesBetweenHearts;
        getChild("life" + std::to_string(heart)).setVisible(Main::player.life >= neededLives);
    }

    // A player who has all lives needs no more, so disable the buttons.
    const bool hasAllLives = !hasFewerThanMaxLives();
    if (hasAllLives == areButtonsDisabled_) return; // nothing has changed
    areButtonsDisabled_ = hasAllLives;
    for (const char* const name : {"buy_button", "ask_button"}) getChild<Button>(name).setDisabled(hasAllLives);
}

// Offers the amulet of life. With this amulet, the player can have 8 lives instead of 5, forever.
void NoMoreLivesDialog::fillOffer() {
    Container& offer = getChild<Container>("bestOffer");

    // Write "Best offer:" and "8 lives instead of 5". One of the dialog's two layouts has a single text field for both lines.
    const std::string firstLine = LangManager::get("best_offer_text1"), secondLine = LangManager::get("best_offer_text2");
    if (offer.hasChild("best_offer_text")) {
        offer.setTextOf("best_offer_text", firstLine + "\n" + secondLine);
    } else {
        offer.setTextOf("best_offer_text1", firstLine);
        offer.setTextOf("best_offer_text2", secondLine);
    }
    offer.setTextOf("best_offer_text3", LangManager::get("best_offer_text3")); // "For ever!"

    // Add the button with the price, and the picture of the amulet.
    offer.onPress("best_offer_buy_button", LangManager::get("button_buy"), [this] { onBuyAmulet(); });
    keepPriceUpdated(offer, "best_offer_buy_button", shopItem(ShopListItems::AMULET_OF_LIFE));
    showItemPicture(offer, textureOf(Root3dAsset::ATLAS_ICONS, amuletIcon), "amulet");

    showOrHideAmuletOffer();
}

// Hides the offer of the amulet of life if the player already has the amulet or cannot buy it yet.
void NoMoreLivesDialog::showOrHideAmuletOffer() {
    const bool unlocked = ShopListItems::getInstance().isBoosterUnlocked(std::to_string(ShopListItems::AMULET_OF_LIFE));
    getChild("bestOffer").setVisible(unlocked && !hasAmuletOfLife());
}

rt::Rect NoMoreLivesDialog::dialogBounds() const {
    const rt::DisplayObject* const offer = findChild("bestOffer");
    return offer && offer->isVisible() ? dialogBounds_.united(offer->bounds()) : dialogBounds_;
}

// -- opening

void NoMoreLivesDialog::showAndStart(const std::string& level, int origin) {
    levelToPlay_ = level;
    openedFrom_ = origin;
    show();
}

// Called when the dialog appears, and again when the screen was rotated. Each time, the dialog has new buttons. Adapts them to
// the player.
void NoMoreLivesDialog::beforeShow() {
    // A guest must log in before they can ask friends for lives. So replace the button "ask friends" with a connect button.
    const bool hasConnectButton = SocialButtons::addConnectButtonForGuest(*this, "ask_button");

    // Without an internet connection, the button "ask friends" is hidden. If there is no connect button either, move the button
    // "buy" halfway to the hidden button.
    rt::DisplayObject &buyButton = getChild("buy_button"), &askButton = getChild("ask_button");
    const bool isBuyButtonAlone = !hasConnectButton && !askButton.isVisible();
    if (isBuyButtonAlone) buyButton.setY((buyButton.y() + askButton.y()) / 2);

    showOrHideAmuletOffer();
}

// -- buttons

void NoMoreLivesDialog::onBuy() {
    if (hasFewerThanMaxLives()) Connection::buyBoosterForSeeds(shopItem(ShopListItems::LIFE), {this, [this] { onPurchased(); }});
}

void NoMoreLivesDialog::onBuyAmulet() {
    if (!hasAmuletOfLife())
        PurchaseProofPopUp::getInstance().askToBuy(*shopItem(ShopListItems::AMULET_OF_LIFE), {this, [this] { onPurchased(); }});
}

void NoMoreLivesDialog::onAsk() {
    if (isClosingOrClosed() || !NetworkChecker::getInstance().networkAvailable() || !hasFewerThanMaxLives()) return;
    wasAskPressed_ = true;
    hide();
}

// Called when the player has bought lives or the amulet of life. Both fill up the player's lives.
void NoMoreLivesDialog::onPurchased() {
    // Show the new number of lives on the map, and close this dialog.
    hasPurchased_ = true;
    if (MainPanel::instance) MainPanel::instance->updatePanels();
    showOrHideAmuletOffer(); // the player may have just bought the amulet
    const std::string level = levelToPlay_;
    if (onScreen()) hide();

    // Now the player can play the level for which they had no life. `level` tells which one it is:
    // - BOSS_LEVEL: the boss level that the player has just lost. SelectBossDamage first asks how hard each hit damages the
    //   boss.
    // - a number: any other level. Its window opens, in which the player can start it.
    // - empty: no level. Only the dialog closes.
    if (level == BOSS_LEVEL)
        SelectBossDamage::getInstance().show();
    else if (!level.empty())
        Map::startLevelInfo(level);
}

// -- closing

// Called when this dialog has closed. The player has bought lives, wants to ask friends for a life, or has only closed the
// dialog.
void NoMoreLivesDialog::onHideCompleteHandler() {
    // If the dialog was opened after a lost level, return to the map. Do not do this if the player has bought lives, because they
    // then play again.
    if (openedFrom_ == GAME && !hasPurchased_ && !Display::isMap()) Display::switchScreen(Display::MAP_SCREEN);

    // If the player wants to ask friends, let them choose the friends now.
    if (wasAskPressed_) SendAskLifeRequestDialog::getInstance().show();

    // If the player wanted to play a level but still has no lives, offer the mini-game, which needs no lives.
    if (openedFrom_ == MAP_LEVEL && Main::player.life < 1 && MinerManager::isEnabled())
        Connection::getTopMinerGame(&MinerDialog::open);
    Dialog::onHideCompleteHandler();
}

} // namespace hollyfen
