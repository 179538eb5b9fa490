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

// Updates the hearts every second, because a life can regenerate while the dialog is open.
void NoMoreLivesDialog::onCreated() {
    SingleDialog::onCreated();
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::UPDATE_USER, this, &NoMoreLivesDialog::showLives);
    rt::clock().everySeconds(1, this, [this] {
        if (Display::isGame()) Map::updateLivesFromSave(); // on the map, the life counter calls updateLivesFromSave()
        showLives();
    });
}

void NoMoreLivesDialog::fillLayout() {
    setTextOf("header", LangManager::get("no_lives"));
    setTextOf("desc_text", std::to_string(Main::player.max_life) + " " + LangManager::get("five_lives"));
    onPress("buy_button", LangManager::get("proof_purchase_lives"), [this] { onBuy(); });
    keepPriceUpdated(*this, "buy_button", shopItem(ShopListItems::LIFE));

    // fillLayout() is called again when the screen is rotated. Tell the player only once that there is no internet connection.
    const bool tellsPlayer = !wasFilledBefore_;
    wasFilledBefore_ = true;
    const bool canAskFriends = Login::isPossible() && NetworkChecker::getInstance().networkAvailable(tellsPlayer);
    setTextOf("desc_text_2", LangManager::get(canAskFriends ? "why_buy_lives" : "why_buy_lives_alone"));
    onPress("ask_button", LangManager::get("button_ask_friends"), [this] { onAsk(); }).setVisible(canAskFriends);
    fillOffer();
    areButtonsDisabled_ = false; // this layout has new buttons, which are enabled
    showLives();                 // also disables the buttons if the player has all lives
}

// Shows the player's lives as a row of five hearts. If the player can have more than five lives, a heart stands for several
// lives. For example, with up to 9 lives, the hearts appear at 1, 3, 5, 7 and 9 lives.
void NoMoreLivesDialog::showLives() {
    const double livesBetweenHearts = (Main::player.max_life - 1) / (heartCount - 1.0); // 2 in this example
    for (int heart = 1; heart <= heartCount; ++heart) {
        const double neededLives = 1 + (heart - 1) * livesBetweenHearts;
        getChild("life" + std::to_string(heart)).setVisible(Main::player.life >= neededLives);
    }
    const bool hasAllLives = !hasFewerThanMaxLives();
    if (hasAllLives == areButtonsDisabled_) return;
    areButtonsDisabled_ = hasAllLives;
    for (const char* const name : {"buy_button", "ask_button"}) getChild<Button>(name).setDisabled(hasAllLives);
}

// Offers the amulet of life, which gives the player endless lives for some time.
void NoMoreLivesDialog::fillOffer() {
    Container& offer = getChild<Container>("bestOffer");
    const std::string firstLine = LangManager::get("best_offer_text1"), secondLine = LangManager::get("best_offer_text2");
    if (offer.hasChild("best_offer_text")) { // one of the two layouts has a single text for both lines
        offer.setTextOf("best_offer_text", firstLine + "\n" + secondLine);
    } else {
        offer.setTextOf("best_offer_text1", firstLine);
        offer.setTextOf("best_offer_text2", secondLine);
    }
    offer.setTextOf("best_offer_text3", LangManager::get("best_offer_text3"));
    offer.onPress("best_offer_buy_button", LangManager::get("button_buy"), [this] { onBuyAmulet(); });
    keepPriceUpdated(offer, "best_offer_buy_button", shopItem(ShopListItems::AMULET_OF_LIFE));
    showItemPicture(offer, textureOf(Root3dAsset::ATLAS_ICONS, amuletIcon), "amulet");
    updateOfferVisibility();
}

void NoMoreLivesDialog::updateOfferVisibility() {
    const bool unlocked = ShopListItems::getInstance().isBoosterUnlocked(std::to_string(ShopListItems::AMULET_OF_LIFE));
    getChild("bestOffer").setVisible(unlocked && !hasAmuletOfLife());
}

rt::Rect NoMoreLivesDialog::dialogBounds() const {
    const rt::DisplayObject* const offer = findChild("bestOffer");
    return offer && offer->isVisible() ? dialogBounds_.united(offer->bounds()) : dialogBounds_;
}

// -- opening

void NoMoreLivesDialog::showAndStart(const std::string& level, int origin) {
    level_ = level;
    openedFrom_ = origin;
    show();
}

void NoMoreLivesDialog::beforeShow() {
    rt::DisplayObject &buyButton = getChild("buy_button"), &askButton = getChild("ask_button");
    // A guest cannot ask friends for lives. So offerConnectButton() replaces the "ask friends" button with a connect button.
    const bool hasConnectButton = SocialButtons::offerConnectButton(*this, "ask_button");
    const bool isBuyButtonAlone = !hasConnectButton && !askButton.isVisible();
    if (isBuyButtonAlone) buyButton.setY((buyButton.y() + askButton.y()) / 2); // in the middle between the two places
    updateOfferVisibility();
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

void NoMoreLivesDialog::onPurchased() {
    hasPurchased_ = true;
    if (MainPanel::instance) MainPanel::instance->updatePanels();
    updateOfferVisibility();
    const std::string level = level_;
    if (onScreen()) hide();
    // Now the player has a life again, so open the level that they wanted to play.
    if (level == RESTART_BOSS)
        SelectBossDamage::getInstance().show();
    else if (!level.empty())
        Map::startLevelInfo(level);
}

// -- closing

void NoMoreLivesDialog::onHideCompleteHandler() {
    // The level behind this dialog has ended. Open the map, unless the player has bought something and can start the level again.
    if (openedFrom_ == GAME && !hasPurchased_ && !Display::isMap()) Display::switchScreen(Display::MAP_SCREEN);
    if (wasAskPressed_) SendAskLifeRequestDialog::getInstance().show();
    // Without lives, the player can still play the mini-game.
    if (openedFrom_ == MAP_LEVEL && Main::player.life < 1 && MinerManager::isEnabled())
        Connection::getTopMinerGame(&MinerDialog::open);
    Dialog::onHideCompleteHandler();
}

} // namespace hollyfen
