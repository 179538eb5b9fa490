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
#include "level/AtlasTextures.h"
#include "map/SettingsPanelMobile.h"
#include "notices/SeeYouDialog.h"
#include "notices/SyncDialog.h"
#include "runtime/anim/Timers.h"
#include "server/Connection.h"
#include "toolkit/Root3d.h"
#include "toolkit/windows/Dialog.h"
#include "toolkit/windows/LevelLoadingPanel.h"

namespace hollyfen {
namespace {

constexpr const char* titleLayout = "MenuTitleFirstHalloweenInt";
constexpr int loginButtonUpdateDelayFrames = 60; // in units of 1/30 s
constexpr double maxTouchBlockTime = 6000;       // milliseconds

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

// If the player has also played on another device, a window asks which progress to keep. Lets this window wait until the map is
// shown.
void postponeSyncDialog() { Connection::passingToMapScreen = true; }

// The picture stays in memory until MenuPanel::destruct() releases its layout.
rt::PicturePtr makeTitle() { return rt::make<rt::Picture>(UIParser::loadLayoutRecord(titleLayout)->texture); }

// Each background has an atlas of its own, which has the same name.
rt::PicturePtr makeBackground(const char* name) { return rt::make<rt::Picture>(textureOf(/*atlas=*/name, name)); }

} // namespace

// Called when the panel is created from its layout file. Returns the sprite to which the buttons in this file are then added.
rt::Sprite& MenuPanel::parseContainer() {
    controls_ = add(rt::make<rt::Sprite>());
    return *controls_;
}

// Called when the main menu is created. Container::onCreated() creates the buttons from the layout file.
void MenuPanel::onCreated() {
    Container::onCreated();

    // Find the buttons.
    btnPlay = &getChild<Button>("btnPlay");
    btnSettings = &getChild<Button>("btnSettings");
    socNetworkButton = &getChild<Button>("btnLogin");
    socNetworkPanel = getChild<SocNetworkPanelMobile>("socNetworkPanel").sharedPointer<SocNetworkPanelMobile>();

    // Add the picture with the game's title.
    titleFirst_ = add(makeTitle());
    titleFirst_->setTouchable(false);

    // The layout contains two login buttons, but the player only sees `socNetworkPanel`.
    socNetworkPanel->setVisible(true);
    socNetworkButton->setVisible(false);

    // Finish the menu when it appears on the screen. When it disappears, its buttons no longer react.
    on(ADDED_TO_STAGE, this, &MenuPanel::onFirstAddedToStage);
    on(REMOVED_FROM_STAGE, this, &MenuPanel::removeListenerFromBtn);
}

void MenuPanel::destruct() {
    if (isParsed_) UIParser::releaseLayout(titleLayout);
    Container::destruct();
}

// Called when the main menu appears on the screen. Finishes the menu, but only at the first call.
void MenuPanel::onFirstAddedToStage() {
    if (hasBeenOnStage_) return;
    hasBeenOnStage_ = true;

    // Prepare the buttons.
    createSettingsPanel(); // the panel that opens when the player taps the settings button
    updatePlayLabel();
    anchors_.recordPositions(*this, childAlign); // stores the buttons' positions in the layout, which onResize() needs below

    // Show the login button. It may stay invisible at first, because the game must load the addresses of the servers before a
    // login is possible. So update the button again after two seconds.
    socNetworkPanel->setVisible(true);
    TimeoutUtil::callAfterFrames(this, loginButtonUpdateDelayFrames, [this] { socNetworkPanel->updateBtnsFrames(); });

    // Add the two background pictures behind everything else. Only one of them is visible, depending on the screen's orientation.
    bgLandscape_ = makeBackground(Root3dAsset::MENU_LANDSCAPE);
    bgPortrait_ = makeBackground(Root3dAsset::MENU_PORTRAIT);
    addAt(bgLandscape_, 0);
    addAt(bgPortrait_, 0);

    // Adapt everything to the size of the screen. This must come after the steps above, because it places the objects that they
    // have created.
    onResize();

    // Let the buttons react to taps.
    addListenerFromBtn();

    // When the game starts, it logs the player in again, and ignores all touches during this login. But the player must not wait
    // longer than six seconds, even if a server does not answer.
    rt::timers().afterMilliseconds(maxTouchBlockTime, rt::permanentCallbackOwner(), [] { Root3d::instance->setTouchable(true); });
}

void MenuPanel::createSettingsPanel() {
    Main::settingsPanelInstance = rt::make<SettingsPanelMobile>();
    const std::shared_ptr<SettingsPanelMobile> settings = Main::settingsPanelInstance;
    controls_->addAt(settings, controls_->indexOf(*btnSettings));
}

void MenuPanel::updatePlayLabel() { btnPlay->setLabel(LangManager::getText("button_play")); }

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

// Called when the player taps the play button of the main menu. Opens the map, or the first level for a new player.
void MenuPanel::onPlay() {
    // Close the window that asks whether the player wants to quit. Do nothing while any other window is open.
    closeQuitDialog();
    if (isAnyWindowOpen()) return;
    removeShade(); // the dark area behind the windows

    // A player with two devices may have to choose which progress to keep. Ask them on the map, not while the screen changes.
    postponeSyncDialog();

    // Show the loading screen. When it covers the menu, open the map or the first level.
    const auto openMapOrFirstLevel = [] { Display::getInstance().initLayers(); };
    constexpr int noDelay = 0;
    LevelLoadingPanel::getInstance().show(openMapOrFirstLevel, noDelay, LevelLoadingPanel::Entrance::Immediate);

    // Tell the statistics that the player has tapped the button. Then load the current sales, which the map shows.
    KontagentApiWrapperMobile::instance().trackEvent("main_menu/start_game");
    Connection::getStock();
}

void MenuPanel::onSettings() { Main::settingsPanelInstance->toggle(); }

// -- layout

// Called when the size of the screen has changed, and once when the main menu appears. Places the buttons, the background and the
// game's title.
void MenuPanel::onResize() {
    if (!hasBeenOnStage_) return; // the backgrounds do not exist yet
    placeControls();
    LevelLoadingPanel::placePictures(*bgLandscape_, *bgPortrait_, *titleFirst_); // the loading screen has the same pictures
}

// Places the buttons of the main menu at the lower edge of the screen: the login button (`socNetworkPanel`) on the left, the play
// button in the middle, and the settings button on the right.
void MenuPanel::placeControls() {
    // First, give each button its usual distance from the edges of the screen.
    controls_->setScale(EdgeAnchors::layoutScale());
    anchors_.placeChildren();

    const double screenWidth = EdgeAnchors::visibleArea().width;
    const double settingsWidth = anchors_.widthWithoutAnimation(*btnSettings);
    if (Dim::isPortrait()) {
        // A portrait screen is narrow, so distribute the three buttons evenly. The play button is in the middle of the screen.
        const double playX = (screenWidth - anchors_.widthWithoutAnimation(*btnPlay)) / 2;
        btnPlay->setX(playX);
        // The login button is in the middle of the space to the left of the play button.
        socNetworkPanel->setX((playX - anchors_.widthWithoutAnimation(*socNetworkPanel)) / 2);
        // The settings button is as far from the right edge as the login button is from the left edge.
        const double margin = socNetworkPanel->x();
        btnSettings->setX(screenWidth - margin - settingsWidth);
    } else {
        // The other two buttons are already in the right place. Only the play button must still move to the middle of the screen,
        // which may be wider than the layout.
        const double extraWidth = screenWidth - Dim::MOB_GUI_WIDTH;
        btnPlay->setX(btnPlay->x() + extraWidth / 2);
    }

    // The settings panel is hidden behind the settings button. When the player taps the button, the panel slides up.
    Main::settingsPanelInstance->placeBehind(*btnSettings, settingsWidth);
}

} // namespace hollyfen
