#include "level/dialogs/NoMoreLivesDialog.h"

#include "app/Display.h"
#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "base/lang/LangManager.h"
#include "data/Booster.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "level/Textures.h"
#include "level/dialogs/boss/SelectBossDamage.h"
#include "map/MainPanel.h"
#include "map/Map.h"
#include "minesweeper/MinerDialog.h"
#include "minesweeper/MinerManager.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Text.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "shop/PurchaseProofPopUp.h"
#include "social/PellSocApi.h"
#include "social/SocNetworkButtonMobile.h"
#include "social/mail/SendAskLifeRequestDialog.h"
#include "toolkit/buttons/ButtonWithPrice.h"
#include "toolkit/containers/DialogHeader.h"
#include "toolkit/windows/LevelLoadingPanel.h"

namespace hollyfen {
namespace {

constexpr const char* amuletIcon = "icon_amuletOfLife";

ShopListItems::Item item(int id) { return ShopListItems::getInstance().getBoosterById(id); }
bool hasAmuletOfLife() { return UserBoosters::hasAmulet(std::to_string(ShopListItems::AMULET_OF_LIFE)); }
bool lacksLives() { return Main::player.life < Main::player.max_life; }

void setText(const Container& where, const char* name, const std::string& text) {
    if (rt::Text* const field = where.child<rt::Text>(name)) field->setText(text);
}

void setOffer(const Container& where, const char* name, const char* label, int id) {
    ButtonWithPrice& button = where.getChild<ButtonWithPrice>(name);
    button.setLabel(LangManager::get(label));
    if (const ShopListItems::Item sold = item(id)) button.setPrice(std::to_string(sold->getPrice()));
}

} // namespace

// -- what it says

void NoMoreLivesDialog::fill() {
    getChild<DialogHeader>("header").setLabel(LangManager::get("no_lives"));
    setText(*this, "desc_text", std::to_string(Main::player.max_life) + " " + LangManager::get("five_lives"));
    setText(*this, "desc_text_2", LangManager::get("why_buy_lives"));
    setOffer(*this, "buy_button", "proof_purchase_lives", ShopListItems::LIFE);
    getChild("buy_button").on(Button::TRIGGERED, this, &NoMoreLivesDialog::onBuy);

    Button& ask = getChild<Button>("ask_button");
    const bool online = NetworkChecker::getInstance().networkAvailable();
    ask.setVisible(online);
    if (online) {
        ask.setLabel(LangManager::get("button_ask_friends"));
        ask.on(Button::TRIGGERED, this, &NoMoreLivesDialog::onAsk);
    }
    fillOffer();
}

void NoMoreLivesDialog::fillOffer() {
    const Container& offer = getChild<Container>("bestOffer");
    const std::string what = LangManager::get("best_offer_text1"), better = LangManager::get("best_offer_text2");
    setText(offer, "best_offer_text1", what);
    setText(offer, "best_offer_text2", better);
    setText(offer, "best_offer_text", what + " " + better);
    setText(offer, "best_offer_text3", LangManager::get("best_offer_text3"));
    setOffer(offer, "best_offer_buy_button", "button_buy", ShopListItems::AMULET_OF_LIFE);
    offer.getChild("best_offer_buy_button").on(Button::TRIGGERED, this, &NoMoreLivesDialog::onBuyAmulet);
    if (const rt::TexturePtr icon = textureOf(Root3dAsset::ATLAS_ICONS, amuletIcon))
        UIParser::fitIn(rt::make<rt::Picture>(icon), offer.getChild<rt::Sprite>("amulet"));
    placeOffer();
}

void NoMoreLivesDialog::placeOffer() {
    const bool unlocked = ShopListItems::getInstance().isBoosterUnlocked(std::to_string(ShopListItems::AMULET_OF_LIFE));
    getChild("bestOffer").setVisible(unlocked && !hasAmuletOfLife());
}

rt::Rect NoMoreLivesDialog::dialogBounds() const {
    const rt::DisplayObject* const offer = child("bestOffer");
    return offer && offer->visible() ? dialogBounds_.united(offer->bounds()) : dialogBounds_;
}

// -- how it comes

void NoMoreLivesDialog::showAndStart(const std::string& level, int origin) {
    level_ = level;
    origin_ = origin;
    show();
}

void NoMoreLivesDialog::beforeShow() {
    rt::DisplayObject &buy = getChild("buy_button"), &ask = getChild("ask_button");
    if (connectButton_) connectButton_->destruct(); // of the layout for the other orientation
    connectButton_ = rt::make<SocNetworkButtonMobile>();
    connectButton_->init(*this, &ask); // in its place for a guest, who has no friends here yet
    if (PellSocApi::isNO()) ask.setVisible(false);
    if (!ask.visible() && !connectButton_->parent()) buy.setY((buy.y() + ask.y()) / 2);
    placeOffer();
}

// -- buttons

void NoMoreLivesDialog::onBuy() {
    if (!lacksLives()) return;
    LevelLoadingPanel::getInstance().showWithoutCook();
    const auto hideSpinner = [] { LevelLoadingPanel::getInstance().hideWithoutCook(); };
    Connection::buyBoosterForSeeds(item(ShopListItems::LIFE), {this, [this] { onPurchased(); }}, hideSpinner);
}

void NoMoreLivesDialog::onBuyAmulet() {
    if (hasAmuletOfLife()) return;
    PurchaseProofPopUp::getInstance().proof(*item(ShopListItems::AMULET_OF_LIFE), [this, alive = rt::refOf(this)] {
        if (alive.alive()) onPurchased();
    });
}

void NoMoreLivesDialog::onAsk() {
    if (!NetworkChecker::getInstance().networkAvailable() || !lacksLives()) return;
    getChild("ask_button").off(Button::TRIGGERED, this);
    hide();
    SendAskLifeRequestDialog::getInstance().show();
}

void NoMoreLivesDialog::onPurchased() {
    LevelLoadingPanel::getInstance().hideWithoutCook();
    placeOffer();
    if (MainPanel::instance) MainPanel::instance->updatePanels();
    const std::string level = level_;
    if (onScreen()) hide();
    if (level == RESTART_BOSS)
        SelectBossDamage::getInstance().show();
    else if (!level.empty())
        Map::startLevelInfo(level);
}

// -- what follows it

void NoMoreLivesDialog::onHideCompleteHandler() {
    if (const auto button = std::exchange(connectButton_, nullptr)) button->destruct();
    if (Main::player.life < 1) {
        if (origin_ == GAME && !Display::isMap()) Display::switchScreen(Display::MAP_SCREEN);
        if (origin_ == MAP_LEVEL && MinerManager::enabled) Connection::getTopMinerGame([] { MinerDialog::getInstance().show(); });
    }
    Dialog::onHideCompleteHandler();
}

} // namespace hollyfen
