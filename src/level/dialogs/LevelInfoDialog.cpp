#include "level/dialogs/LevelInfoDialog.h"

#include "app/Display.h"
#include "app/Main.h"
#include "data/Userlevels.h"
#include "level/Game.h"
#include "level/dialogs/LevelNavigation.h"
#include "level/dialogs/NoMoreLivesDialog.h"
#include "level/dialogs/SocialButtons.h"
#include "level/dialogs/StartLevelOnTime.h"
#include "level/dialogs/Wording.h"
#include "level/dialogs/targets/QuestConditions.h"
#include "map/MainPanel.h"
#include "map/Map.h"
#include "server/NetworkChecker.h"
#include "social/PellSocApi.h"
#include "social/SocNetworkButtonMobile.h"
#include "social/StuckManager.h"
#include "social/mail/InviteRequestDialogMobile.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"

namespace hollyfen {
namespace {

constexpr double showDelayMilliseconds = 30; // milliseconds between the creation of the dialog and the call of show()
constexpr double connectButtonShift = 40; // horizontal distance by which the connect button is moved away from the "Start" button

// The level that the next dialog shows. After a loss, restartLevel() starts this level again, although the dialog no longer
// exists. The initial value is level 1, because a new player plays this level without seeing this dialog.
rt::Value storedLevel = rt::Value::record({{"id", 1}});

void hideLoadingScreen() {
    if (LevelLoadingPanel::onScreen) LevelLoadingPanel::getInstance().hide();
}

} // namespace

void LevelInfoDialog::setLevelData(const rt::Value& level) { storedLevel = level; }

void LevelInfoDialog::createAndShow() {
    if (hasInstance()) return getInstance().showLevelInfo(storedLevel); // the open dialog changes to the new level
    LevelInfoDialog& window = getInstance();
    rt::timers().afterMilliseconds(showDelayMilliseconds, &window, [&window] { window.showLevelInfo(storedLevel); });
}

void LevelInfoDialog::onCreated() {
    SingleDialog::onCreated();
    hideLoadingScreen();
}

// Opens the dialog for this level. If the dialog is already open for another level, shows the new level instead.
void LevelInfoDialog::showLevelInfo(const rt::Value& level) {
    if (isClosingOrClosed()) return;
    shownLevel_ = level;
    const bool isAlreadyOpen = currentState() != CREATED;
    if (!isAlreadyOpen) return show();
    hideLoadingScreen(); // the map may have shown it while the server sent the new level
    rebuildWindow();
    if (currentState() == SHOWED) refreshTopPanel();
}

void LevelInfoDialog::show() {
    hideLoadingScreen();
    if (MainPanel::instance) MainPanel::instance->deactivateButtons();
    Dialog::show();
}

// -- content

void LevelInfoDialog::fillLayout() {
    const rt::Value record = Game::getLevelById(shownLevelNumber());
    setTextOf("header", levelTitle(shownLevelNumber()));
    setTextOf("goals_text", LangManager::get("mission_text"));
    fillGoals(record["type"].text());
    if (const auto targets = QuestConditionsStat::getConditionsDataList(record); !targets.empty())
        QuestConditions::makeTargetConditions(targets, getChild<rt::Sprite>("conditions_holder"));
    fillStars();
    onPress("btnPlay", LangManager::get("button_start"), [this] { onPlay(); });
    SocialButtons::setUpInviteButtonBeside(*this, "btnPlay", [this] { onInvite(); });
}

// Shows one or two lines that explain what the player has to do. The second line says "collect the items".
void LevelInfoDialog::fillGoals(const std::string& type) {
    setTextOf("text_checkBox2", LangManager::get("quest_collect_items"));
    if (type == Game::ON_INGRID) return setTextOf("text_checkBox1", LangManager::get("quest_lower_items"));
    if (type == Game::ON_TIME) return setTextOf("text_checkBox1", LangManager::get("be_in_time"));
    // Hide the first line, and move the second line to the middle.
    for (const char* const name : {"checkBox1", "text_checkBox1"}) getChild(name).setVisible(false);
    getChild("checkBox2").setY(getChild("checkBox1").y() + 30);
    getChild("text_checkBox2").setY(getChild("checkBox2").y() + 15);
}

void LevelInfoDialog::fillStars() {
    const bool wasWonBefore = Main::player.level() > shownLevelNumber();
    const int earnedStars = wasWonBefore ? Userlevels::starsOfLevel(shownLevelNumber()) : 0;
    for (int star = 1; star <= 3; ++star) getChild("star" + std::to_string(star)).setVisible(star <= earnedStars);
}

// -- buttons

void LevelInfoDialog::onPlay() {
    if (isClosingOrClosed()) return;
    wasStartPressed_ = true;
    hide();
    if (HelperHF::onScreen) HelperHF::animateHide();
}

void LevelInfoDialog::onInvite() {
    const bool isGuest = PellSocApi::isNO();
    if (isGuest) { // a guest must log in first, so replace the "invite" button with a connect button
        rt::DisplayObject* const connectButton = SocialButtons::offerConnectButton(*this, "btnInvite");
        if (connectButton) connectButton->setX(connectButton->x() - connectButtonShift);
        return;
    }
    if (!NetworkChecker::getInstance().networkAvailable()) return;
    hide();
    InviteRequestDialogMobile::getInstance().show();
}

// -- closing

void LevelInfoDialog::hide() {
    if (isClosingOrClosed()) return;
    if (wasStartPressed_) Display::getInstance().startLoadingLevel();
    TopFriendsDialog::hide();
    Map::IS_LEVEL_INFO_SHOWN = false;
}

void LevelInfoDialog::onHideCompleteHandler() {
    if (wasStartPressed_) startLevel();
    LevelNavigation::passFriendScoresToPanel(shownLevel_);
    Dialog::onHideCompleteHandler();
    StuckManager::instance().updateStuckList();
}

// Enables the buttons on the map again. This is also necessary if the dialog was destroyed before it appeared.
void LevelInfoDialog::destruct() {
    if (!isDisposed() && existingInstance() == this) {
        if (!isClosingOrClosed()) Map::IS_LEVEL_INFO_SHOWN = false;
        if (MainPanel::instance) MainPanel::instance->activateButtons();
    }
    SingleDialog::destruct();
}

void LevelInfoDialog::startLevel() {
    storedLevel = shownLevel_; // restartLevel() starts this level again
    LevelNavigation::openLevel(shownLevel_);
    // A timed level begins with the dialog StartLevelOnTime. Create this dialog now, so that it can appear without a delay.
    const bool isTimed = Game::getLevelById(shownLevelNumber())["type"].text() == Game::ON_TIME;
    if (isTimed) StartLevelOnTime::getInstance();
    LevelNavigation::spendLifeForLevel();
    LevelLoadingPanel::getInstance().show();
    Display::getInstance().startLoadingLevel();
}

// Starts the same level again after a loss. If the player has no lives, opens the map and offers lives instead.
void LevelInfoDialog::restartLevel() {
    if (LevelNavigation::hasLife()) return LevelNavigation::spendLifeForLevel([] { LevelNavigation::openLevel(storedLevel); });
    const bool isMapBehindLoadingScreen = Display::isMap();
    if (isMapBehindLoadingScreen)
        hideLoadingScreen();
    else
        Display::switchScreen(Display::MAP_SCREEN); // also hides the loading screen
    NoMoreLivesDialog::getInstance().showAndRestart(storedLevel["id"].integer());
}

} // namespace hollyfen
