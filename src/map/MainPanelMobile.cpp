#include "map/MainPanelMobile.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/Dim.h"
#include "base/lang/LangManager.h"
#include "data/SeedPacksList.h"
#include "map/GPGPanelMobile.h"
#include "map/SaleBadge.h"
#include "map/SettingsPanelMobile.h"
#include "minesweeper/MinerManager.h"
#include "runtime/anim/Clock.h"
#include "runtime/device/Device.h"
#include "shop/billing/InAppPurchaseManger.h"
#include "shop/wheel/WheelOfFortuneManager.h"
#include "social/PellSocApi.h"
#include "social/SocNetworkPanelMobile.h"
#include "tutorial/HelperHF.h"

#include <cmath>

namespace hollyfen {
namespace {

constexpr EdgeAnchors::Rule childAlign[] = {
    {"btnShop", EdgeAnchors::BOTTOM},
    {"sale_btn", EdgeAnchors::BOTTOM},
    {"btnMail", EdgeAnchors::RIGHT},
    {"btnSettings", EdgeAnchors::BOTTOM_RIGHT},
    {"socNetworkPanel", EdgeAnchors::BOTTOM_RIGHT},
    {"btnGPlay", EdgeAnchors::BOTTOM_RIGHT},
    {"panelLife", EdgeAnchors::NONE},
    {"panelSeeds", EdgeAnchors::NONE},
};
// The buttons above the shop button, from bottom to top.
constexpr const char* buttonsAboveShop[] = {"btnWheel", "sale_btn", "mines_btn"};
constexpr int columnGap = 25, mailGap = 50, questsGap = 40;
constexpr double landscapeColumnScale = 0.8; // scale of the shop button and the buttons above it in landscape orientation
constexpr double landscapeQuestsY = 100, questsMoveSeconds = 0.3, threeQuestsHeight = 635;

// Returns the height that the button has when it is not animated. The animation changes the button's bounds.
double heightWithoutAnimation(const Button& button) { return button.bg->height() * button.scaleY(); }

} // namespace

MainPanelMobile::MainPanelMobile() = default;
MainPanelMobile::~MainPanelMobile() = default;

void MainPanelMobile::onCreated() {
    MainPanel::onCreated();
    prepareButtons();
    showContent();
    placeEverything();
    addListenerFromBtn(); // makes the buttons react to taps
    startSales();
    hasInited = true;
}

void MainPanelMobile::prepareButtons() {
    socNetworkPanel = getChild("socNetworkPanel").sharedPointer<SocNetworkPanelMobile>();
    shopButtonScale_ = getChild("btnShop").scaleX(); // the scale in the layout; updateActionButtons() changes it later
    recreateSlideOutPanels();
    getChild("btnGPlay").setVisible(rt::device().gameServices->supported());
}

// Shows the quests, the sales, the texts of the buttons, and the player's lives and gold. They are updated whenever they change.
void MainPanelMobile::showContent() {
    listenToQuestUpdates();
    const auto onBadgeGone = [this] { updateQuestButtons(); }; // the list of quests moves up
    saleBadge_ = std::make_unique<SaleBadge>(*panelSeeds_, onBadgeGone);
    updateActionLabels();
    setTextOf("btnShop", LangManager::get("shop_title"));
    setTextOf("mines_btn", LangManager::get("title_cherry_boom_1"));
    setTextOf("sale_btn", LangManager::get("seeds_sale_btn_text"));
    setBtnMinesweeperVisible(MinerManager::isEnabled());
    listenToPlayerUpdates();
}

void MainPanelMobile::placeEverything() {
    anchors_.recordPositions(*this, childAlign); // must come before onResize(), which moves the children
    setBtnWheelVisible(WheelOfFortuneManager::canShow());
    updateSocNetworkPanel();
    onResize();
}

void MainPanelMobile::destruct() {
    if (instance == this) hasInited = false;
    closeQuestList();
    saleBadge_.reset();
    MainPanel::destruct();
}

void MainPanelMobile::freeze() {
    if (instance && Display::isMap()) instance->setTouchable(false);
}

void MainPanelMobile::unfreeze() {
    if (instance && Display::isMap()) instance->setTouchable(true);
}

// -- layout

void MainPanelMobile::onResize() {
    setScale(EdgeAnchors::layoutScale());
    anchors_.placeChildren();
    placeTopRow();
    const rt::DisplayObject& settingsButton = getChild("btnSettings");
    const double buttonWidth = anchors_.widthWithoutAnimation(settingsButton);
    // The settings panel is hidden behind the settings button, and slides up when the player taps the button.
    if (Display::isMap()) Main::settingsPanelInstance->placeBehind(settingsButton, buttonWidth);
    updateBtnGPlayPosition();
    updateActionButtons();
    updateQuestButtons();
}

// The top row consists of the lives, the gold and the mail button. If there is no room for the mail button, moves it below the
// gold.
void MainPanelMobile::placeTopRow() {
    fitTopRowIntoScreen();
    const rt::DisplayObject& goldPanel = *panelSeeds_;
    rt::DisplayObject& mail = getChild("btnMail");
    const double goldPanelEnd = goldPanel.x() + anchors_.widthWithoutAnimation(goldPanel);
    const bool hasRoomForMail = goldPanelEnd + mailGap <= mail.x();
    if (!hasRoomForMail) mail.setY(goldPanel.y() + goldPanel.height() + mailGap);
}

// If the screen is too narrow for the lives and the gold, moves them closer together and closer to the edges of the screen.
void MainPanelMobile::fitTopRowIntoScreen() {
    rt::DisplayObject& livesPanel = *panelLife_;
    rt::DisplayObject& goldPanel = *panelSeeds_; // "seeds" is an older name for gold
    const double margin = livesPanel.x();        // the same on both sides
    const double neededWidth = std::trunc(margin + goldPanel.x() + anchors_.widthWithoutAnimation(goldPanel));
    const double missingWidth = std::trunc(neededWidth - EdgeAnchors::visibleArea().width);
    if (missingWidth <= 0) return;
    // For example, if 40 units are missing, the lives move to the left by 10 units, and the gold by 30 units. The gap between
    // them is then 20 units narrower, and both margins are 10 units narrower.
    livesPanel.setX(livesPanel.x() - missingWidth / 4);
    goldPanel.setX(goldPanel.x() - missingWidth * 3 / 4);
}

void MainPanelMobile::updateSocNetworkPanel() {
    const bool isGuest = PellSocApi::isNO();
    socNetworkPanel->updateBtnsFrames();
    socNetworkPanel->setVisible(isGuest); // after a login, the player does not need the login button
    updateBtnGPlayPosition();
}

// Places the button for the game services to the left of the login button, or of the settings button if there is no login button.
void MainPanelMobile::updateBtnGPlayPosition() {
    rt::DisplayObject& servicesButton = getChild("btnGPlay");
    const rt::DisplayObject& settingsButton = getChild("btnSettings");
    const double width = anchors_.widthWithoutAnimation(servicesButton);
    const double rightNeighbourX = socNetworkPanel->isVisible() ? socNetworkPanel->x() : settingsButton.x();
    servicesButton.setPosition(rightNeighbourX - 1.2 * width, settingsButton.y());
    Main::gpgPanelInstance->placeBehind(servicesButton, width);
}

void MainPanelMobile::setBtnMinesweeperVisible(bool isVisible) {
    getChild("mines_btn").setVisible(isVisible);
    updateActionButtons();
}

void MainPanelMobile::updateActionButtons() {
    // delayBeforeShow() returns true when the delay is over: new players see no offers in the first two days.
    const bool isOfferAvailable =
        SeedPacksList::needActionPack() && SeedPacksList::delayBeforeShow() && InAppPurchaseManger::gotProductsFromStore;
    getChild("sale_btn").setVisible(isOfferAvailable);

    const double scale = shopButtonScale_ * (Dim::isPortrait() ? 1 : landscapeColumnScale);
    rt::DisplayObject& shop = getChild("btnShop");
    shop.setScale(scale);
    double y = shop.y();
    for (const char* const name : buttonsAboveShop) {
        Button& button = getChild<Button>(name);
        button.setX(shop.x());
        if (!button.isVisible()) continue;
        button.setScale(scale);
        y = std::trunc(y - heightWithoutAnimation(button) - columnGap);
        button.setY(y);
    }
}

// Returns the position of the list of quests: at the right edge of the screen, below the mail button or the panel with the gold.
rt::Point MainPanelMobile::questsPosition() const {
    const double rightEdge = std::trunc(EdgeAnchors::visibleArea().width);
    const Button& mail = getChild<Button>("btnMail");
    if (mail.isVisible()) return {rightEdge, mail.y() + heightWithoutAnimation(mail) + questsGap};
    const double belowGold = Dim::isPortrait() ? panelSeeds_->height() : landscapeQuestsY;
    return {rightEdge, belowGold + saleBadge_->visibleHeight()};
}

void MainPanelMobile::updateQuestButtons() {
    if (!questsHolder_) return;
    const rt::Point place = questsPosition();
    rt::clock().removeTweens(questsHolder_.get());
    // If the screen is not high enough, shrink the list of quests, so that three quests fit above the settings button.
    questsHolder_->setScale(std::min(1.0, (getChild("btnSettings").y() - place.y) / threeQuestsHeight));
    if (HelperHF::hasInstance()) // the tutorial points at the quests, so move them without animation
        questsHolder_->setPosition(place.x, place.y);
    else
        rt::clock().tween(questsHolder_.get(), questsMoveSeconds).moveTo(place.x, place.y);
}

} // namespace hollyfen
