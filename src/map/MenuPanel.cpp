#include "map/MenuPanel.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "app/Display.h"
#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "base/DimensionManager.h"
#include "base/NetworkEvent.h"
#include "base/TimeoutUtil.h"
#include "base/lang/LangManager.h"
#include "level/LevelPictures.h"
#include "map/SettingsPanelMobile.h"
#include "notices/SeeYouDialog.h"
#include "notices/SyncDialog.h"
#include "runtime/anim/Timers.h"
#include "server/Connection.h"
#include "toolkit/Root3d.h"
#include "toolkit/windows/Dialog.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {
namespace {

constexpr const char* titleLayout = "MenuTitleFirstHalloweenInt";
constexpr int loginButtonUpdateDelayFrames = 60; // in units of 1/30 s
constexpr double touchReenableDelay = 6000;      // milliseconds

constexpr EdgeAnchors::Rule childAlign[] = {
    {"btnPlay", EdgeAnchors::BOTTOM}, {"btnSettings", EdgeAnchors::BOTTOM_RIGHT}, {"socNetworkPanel", EdgeAnchors::BOTTOM}};

// Closes the window that asks whether the player wants to quit.
void closeQuitDialog() {
    if (SeeYouDialog::hasInstance()) SeeYouDialog::getInstance().hideForced();
}

bool isAnyWindowOpen() {
    const bool mustChooseSave = SyncDialog::hasInstance(); // this window counts even if it is not on the screen yet
    return mustChooseSave || Dialog::hasAnyDialog();
}

// If a window is waiting to open, removes the dark area behind the windows. The window stays in the queue.
void removeShade() {
    const bool isWindowWaiting = !Dialog::queue().empty();
    if (isWindowWaiting) Dialog::cleanAll();
}

// The picture stays in memory until MenuPanel::destruct() releases its layout.
rt::PicturePtr makeTitle() { return rt::make<rt::Picture>(UIParser::acquireRecord(titleLayout)->texture); }

// Each background has an atlas of its own, which has the same name.
rt::PicturePtr makeBackground(const char* name) { return rt::make<rt::Picture>(textureOf(/*atlas=*/name, name)); }

// Lets the display root react to touches again after some seconds, even if the menu is closed.
void enableTouchesLater() {
    rt::timers().afterMilliseconds(touchReenableDelay, rt::permanentOwner(), [] { Root3d::instance->setTouchable(true); });
}

} // namespace

// Called when the panel is created from its layout file. Returns the sprite to which the buttons in this file are then added.
rt::Sprite& MenuPanel::parseContainer() {
    controls_ = add(rt::make<rt::Sprite>());
    return *controls_;
}

void MenuPanel::onCreated() {
    Container::onCreated();
    btnPlay = &getChild<Button>("btnPlay");
    btnSettings = &getChild<Button>("btnSettings");
    socNetworkButton = &getChild<Button>("btnLogin");
    socNetworkPanel = getChild<SocNetworkPanelMobile>("socNetworkPanel").sharedPointer<SocNetworkPanelMobile>();
    titleFirst_ = add(makeTitle()); // the game's title
    titleFirst_->setTouchable(false);
    // The layout contains two login buttons, but the player only sees `socNetworkPanel`.
    socNetworkPanel->setVisible(true);
    socNetworkButton->setVisible(false);
    on(ADDED_TO_STAGE, this, &MenuPanel::onFirstAddedToStage);
    on(REMOVED_FROM_STAGE, this, &MenuPanel::removeListenerFromBtn);
}

void MenuPanel::destruct() {
    if (isParsed_) UIParser::releaseRecord(titleLayout);
    Container::destruct();
}

void MenuPanel::onFirstAddedToStage() {
    if (hasBeenOnStage_) return;
    hasBeenOnStage_ = true;
    createSettingsPanel();
    updatePlayLabel();
    anchors_.recordPositions(*this, childAlign); // the buttons' positions in the layout; onResize() adapts them to the screen

    // The login button is hidden until the addresses of the servers have loaded, so update it again a little later.
    socNetworkPanel->setVisible(true);
    TimeoutUtil::callAfterFrames(this, loginButtonUpdateDelayFrames, [this] { socNetworkPanel->updateBtnsFrames(); });

    bgLandscape_ = makeBackground(Root3dAsset::MENU_LANDSCAPE);
    bgPortrait_ = makeBackground(Root3dAsset::MENU_PORTRAIT);
    addAt(bgLandscape_, 0);
    addAt(bgPortrait_, 0);
    onResize(); // places the buttons and the backgrounds

    addListenerFromBtn(); // makes the buttons react to taps
    enableTouchesLater(); // even if a slow login still blocks them
}

void MenuPanel::createSettingsPanel() {
    Main::settingsPanelInstance = rt::make<SettingsPanelMobile>();
    const std::shared_ptr<SettingsPanelMobile> settings = Main::settingsPanelInstance;
    controls_->addAt(settings, controls_->indexOf(*btnSettings));
}

void MenuPanel::addListenerFromBtn() {
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::LANG_READY, this, &MenuPanel::updatePlayLabel);
    btnPlay->on(Button::TRIGGERED, this, &MenuPanel::onPlay);
    btnSettings->on(Button::TRIGGERED, this, &MenuPanel::onSettings);
}

void MenuPanel::removeListenerFromBtn() {
    Connection::GLOBAL_DISPATCHER().off(NetworkEvent::LANG_READY, this);
    btnPlay->off(Button::TRIGGERED, this);
    btnSettings->off(Button::TRIGGERED, this);
}

void MenuPanel::updatePlayLabel() { btnPlay->setLabel(LangManager::getText("button_play")); }

void MenuPanel::onPlay() {
    closeQuitDialog();
    if (isAnyWindowOpen()) return;
    removeShade();
    Connection::passingToMapScreen = true; // until the map is shown, the player is not asked to choose between two saves
    const auto startGame = [] { Display::getInstance().initLayers(); }; // opens the map, or the first level for a new player
    LevelLoadingPanel::getInstance().show(startGame, /*timeout=*/0, LevelLoadingPanel::Entrance::Immediate);
    KontagentApiWrapperMobile::instance().trackEvent("main_menu/start_game");
    Connection::getStock(); // loads the current sales, which the map shows
}

void MenuPanel::onSettings() { Main::settingsPanelInstance->toggle(); }

// -- layout

void MenuPanel::onResize() {
    if (!hasBeenOnStage_) return;
    placeControls();
    LevelLoadingPanel::placePictures(*bgLandscape_, *bgPortrait_, *titleFirst_);
}

void MenuPanel::placeControls() {
    controls_->setScale(EdgeAnchors::layoutScale());
    anchors_.placeChildren();
    const double screenWidth = EdgeAnchors::visibleArea().width;
    const double settingsWidth = anchors_.widthWithoutAnimation(*btnSettings);
    if (Dim::isPortrait()) {
        // The play button is in the middle of the screen, and the login button (`socNetworkPanel`) in the middle of the space to
        // its left. The settings button is as far from the right edge as the login button is from the left edge.
        const double playX = (screenWidth - anchors_.widthWithoutAnimation(*btnPlay)) / 2;
        btnPlay->setX(playX);
        socNetworkPanel->setX((playX - anchors_.widthWithoutAnimation(*socNetworkPanel)) / 2);
        const double margin = socNetworkPanel->x();
        btnSettings->setX(screenWidth - margin - settingsWidth);
    } else {
        // The play button is in the middle of the layout. Move it to the middle of the screen, which may be wider.
        const double extraWidth = screenWidth - Dim::MOB_GUI_WIDTH;
        btnPlay->setX(btnPlay->x() + extraWidth / 2);
    }
    Main::settingsPanelInstance->placeBehind(*btnSettings, settingsWidth);
}

} // namespace hollyfen
