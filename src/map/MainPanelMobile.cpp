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
constexpr const char* actionButtonNames[] = {"btnWheel", "sale_btn", "mines_btn"};
constexpr int gapBetweenButtons = 25, gapBeforeMail = 50, gapAboveQuests = 40;
constexpr double landscapeColumnScale = 0.8; // scale of the shop button and the buttons above it in landscape orientation
constexpr double landscapeQuestsY = 100, questsMoveSeconds = 0.3, threeQuestsHeight = 635;

// Returns the height that the button has when it is not animated. The animation changes the button's bounds.
double heightWithoutAnimation(const Button& button) { return button.bg->height() * button.scaleY(); }

} // namespace

MainPanelMobile::MainPanelMobile() = default;
MainPanelMobile::~MainPanelMobile() = default;

// Called when the player enters the map. Builds the panel in front of the map, which shows the player's lives and gold and some
// buttons.
void MainPanelMobile::onCreated() {
    MainPanel::onCreated(); // creates the panel's children
    prepareButtons();
    showContent();        // texts, numbers and quests
    placeEverything();    // moves the children to the edges of the screen
    addListenerFromBtn(); // makes the buttons react to taps
    showSalesAndSpecialOffer();
    hasInited = true; // a static flag: the panel is complete
}

void MainPanelMobile::prepareButtons() {
    socNetworkPanel = getChild("socNetworkPanel").sharedPointer<SocNetworkPanelMobile>();
    shopButtonScale_ = getChild("btnShop").scaleX(); // the scale in the layout; updateActionButtons() changes it later
    recreateSlideOutPanels();
    getChild("btnGPlay").setVisible(rt::device().gameServices->supported());
}

// Called when the panel is created. Shows the quests, the sales, the texts of the buttons, and the player's lives and gold.
// Later, they are updated whenever they change.
void MainPanelMobile::showContent() {
    listenToQuestUpdates(); // shows the quests after a short delay

    // Show the current sales. During a sale of gold, there is a badge below the gold display (`panelSeeds_`). When the badge
    // disappears, the list of quests moves up.
    const auto onBadgeGone = [this] { updateQuestButtons(); };
    saleBadge_ = std::make_unique<SaleBadge>(*panelSeeds_, onBadgeGone);
    updateActionLabels(); // updates the badge and the label "sale" on the shop button

    // Show the texts of the buttons in the player's language. `mines_btn` opens a mini-game.
    setTextOf("btnShop", LangManager::get("shop_title"));
    setTextOf("mines_btn", LangManager::get("title_cherry_boom_1"));
    setTextOf("sale_btn", LangManager::get("seeds_sale_btn_text"));
    setBtnMinesweeperVisible(MinerManager::isEnabled());

    // Show the lives and the gold.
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

// Called when the panel is created, and when the size of the screen changes. Moves everything on the panel to its place.
void MainPanelMobile::onResize() {
    // Place the buttons at the edges of the screen, and the lives and the gold at the top.
    setScale(EdgeAnchors::layoutScale());
    anchors_.placeChildren();
    placeTopRow();

    // Place the settings panel. It is hidden behind the settings button, and slides up when the player taps this button.
    const rt::DisplayObject& settingsButton = getChild("btnSettings");
    const double buttonWidth = anchors_.widthWithoutAnimation(settingsButton);
    if (Display::isMap()) Main::settingsPanelInstance->placeBehind(settingsButton, buttonWidth);

    // Place everything whose position depends on the buttons above.
    updateBtnGPlayPosition(); // the button for the game services
    updateActionButtons();    // the column of buttons above the shop button
    updateQuestButtons();     // the list of quests
}

// The top row consists of the lives, the gold and the mail button. If there is no room for the mail button, moves it below the
// gold.
void MainPanelMobile::placeTopRow() {
    fitTopRowIntoScreen();
    const rt::DisplayObject& goldPanel = *panelSeeds_;
    rt::DisplayObject& mail = getChild("btnMail");
    const double goldPanelEnd = goldPanel.x() + anchors_.widthWithoutAnimation(goldPanel);
    const bool hasRoomForMail = goldPanelEnd + gapBeforeMail <= mail.x();
    if (!hasRoomForMail) mail.setY(goldPanel.y() + goldPanel.height() + gapBeforeMail);
}

// If the screen is too narrow for the lives and the gold, moves them closer together and closer to the edges of the screen.
void MainPanelMobile::fitTopRowIntoScreen() {
    // Calculate by how many whole units the row is too wide. The row has the same margin on both sides.
    rt::DisplayObject& livesPanel = *panelLife_;
    rt::DisplayObject& goldPanel = *panelSeeds_; // "seeds" is an older name for gold
    const double margin = livesPanel.x();
    const double neededWidth = std::trunc(margin + goldPanel.x() + anchors_.widthWithoutAnimation(goldPanel));
    const double missingWidth = std::trunc(neededWidth - EdgeAnchors::visibleArea().width);
    if (missingWidth <= 0) return; // the row fits

    // Take a quarter of the missing width from each margin, and half of it from the gap between the panels. For example, if the
    // screen is 40 units too narrow:
    //   too wide: | 40 | lives | 60 | gold | 40 |
    //   fits:     | 30 | lives | 40 | gold | 30 |
    const double marginChange = missingWidth / 4, gapChange = missingWidth / 2;
    livesPanel.setX(livesPanel.x() - marginChange);
    goldPanel.setX(goldPanel.x() - (marginChange + gapChange));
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

// Shows and places the shop button and the column of buttons above it. Called when one of these buttons appears or disappears,
// and when the size of the screen changes.
void MainPanelMobile::updateActionButtons() {
    // Show the button for the special offer if there is an offer. New players see no offers in the first two days. After these
    // days, delayBeforeShow() returns true.
    const bool isOfferAvailable =
        SeedPacksList::needActionPack() && SeedPacksList::delayBeforeShow() && InAppPurchaseManger::gotProductsFromStore;
    getChild("sale_btn").setVisible(isOfferAvailable);

    // Set the size of the shop button. All buttons in the column are smaller in landscape orientation.
    const double scale = shopButtonScale_ * (Dim::isPortrait() ? 1 : landscapeColumnScale);
    rt::DisplayObject& shop = getChild("btnShop");
    shop.setScale(scale);

    // Place the visible buttons above the shop button, from bottom to top.
    double y = shop.y();
    for (const char* const name : actionButtonNames) {
        Button& button = getChild<Button>(name);
        button.setX(shop.x());
        if (!button.isVisible()) continue;
        button.setScale(scale);
        y = std::trunc(y - heightWithoutAnimation(button) - gapBetweenButtons);
        button.setY(y);
    }
}

// Returns the position of the list of quests: at the right edge of the screen, below the mail button or the panel with the gold.
rt::Point MainPanelMobile::questsPosition() const {
    const double rightEdge = std::trunc(EdgeAnchors::visibleArea().width);
    const Button& mail = getChild<Button>("btnMail");
    if (mail.isVisible()) return {rightEdge, mail.y() + heightWithoutAnimation(mail) + gapAboveQuests};
    const double belowGold = Dim::isPortrait() ? panelSeeds_->height() : landscapeQuestsY;
    return {rightEdge, belowGold + saleBadge_->visibleHeight()};
}

// Moves the list of quests to its place at the right edge of the map. Called when the place has changed, for example because the
// mail button above the list has appeared.
void MainPanelMobile::updateQuestButtons() {
    if (!questsHolder_) return; // there is no list at the moment
    const rt::Point place = questsPosition();
    rt::clock().removeTweens(questsHolder_.get()); // stops an earlier movement of the list

    // If the screen is not high enough, shrink the list, so that three quests fit above the settings button.
    questsHolder_->setScale(std::min(1.0, (getChild("btnSettings").y() - place.y) / threeQuestsHeight));

    // Let the list slide to its place. During the tutorial, move it at once, because the tutorial points at the quests.
    if (HelperHF::hasInstance())
        questsHolder_->setPosition(place.x, place.y);
    else
        rt::clock().tween(questsHolder_.get(), questsMoveSeconds).moveTo(place.x, place.y);
}

} // namespace hollyfen
