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
rt::Value levelToPlay = rt::Value::record({{"id", 1}});

void hideLoadingScreen() {
    if (LevelLoadingPanel::onScreen) LevelLoadingPanel::getInstance().hide();
}

} // namespace

void LevelInfoDialog::setLevelData(const rt::Value& level) { levelToPlay = level; }

void LevelInfoDialog::createAndShow() {
    if (hasInstance()) return getInstance().showLevelInfo(levelToPlay); // the open dialog changes to the new level
    LevelInfoDialog& window = getInstance();
    rt::timers().afterMilliseconds(showDelayMilliseconds, &window, [&window] { window.showLevelInfo(levelToPlay); });
}

void LevelInfoDialog::onCreated() {
    SingletonDialog::onCreated();
    hideLoadingScreen();
}

// Called, for example, when the player has tapped a level on the map. Shows the targets of this level before it starts. `level`
// contains the number of the level and the friends' scores.
void LevelInfoDialog::showLevelInfo(const rt::Value& level) {
    if (isClosingOrClosed()) return;
    shownLevel_ = level;

    // Usually, the dialog is new, so open it. In the state CREATED, show() has not been called yet.
    const bool isAlreadyOpen = currentState() != CREATED;
    if (!isAlreadyOpen) return show();

    // Otherwise, the dialog shows another level. Replace its content.
    hideLoadingScreen(); // the map may have shown it while the server sent the new level
    rebuildWindow();     // also calls fillLayout()

    // Show the friends' scores on the new level. If the dialog is still waiting to appear, it adds them later.
    if (currentState() == SHOWED) refreshTopPanel();
}

void LevelInfoDialog::show() {
    hideLoadingScreen();
    if (MainPanel::instance) MainPanel::instance->deactivateButtons();
    Dialog::show();
}

// -- content

// Fills the dialog that shows the targets of a level before it starts. Called before the dialog appears, and again when the
// screen was rotated or when the dialog changes to another level.
void LevelInfoDialog::fillLayout() {
    // Write the title, for example "Level 7", and what the player has to do.
    const rt::Value record = Game::getLevelById(shownLevelNumber());
    setTextOf("header", levelTitle(shownLevelNumber()));
    setTextOf("goals_text", LangManager::get("mission_text"));
    fillGoalTexts(record["type"].text());

    // Show the items that the player must collect.
    if (const auto targets = QuestConditionsStat::getConditionsDataList(record); !targets.empty())
        QuestConditions::makeTargetConditions(targets, getChild<rt::Sprite>("conditions_holder"));

    fillStars(); // the stars that the player has already earned on this level

    // Add the buttons to start the level and to invite friends to the game.
    onPress("btnPlay", LangManager::get("button_start"), [this] { onPlay(); });
    SocialButtons::setUpInviteButtonBeside(*this, "btnPlay", [this] { onInvite(); });
}

// Explains in one or two lines what the player has to do in the level. `type` is the type of the level.
void LevelInfoDialog::fillGoalTexts(const std::string& type) {
    // The second line is always "Collect everything on the list".
    setTextOf("text_checkBox2", LangManager::get("quest_collect_items"));

    // Two types of levels also have a first line: "Bring these down to the ground" or "Beat the clock".
    if (type == Game::ON_INGRID) return setTextOf("text_checkBox1", LangManager::get("quest_lower_items"));
    if (type == Game::ON_TIME) return setTextOf("text_checkBox1", LangManager::get("be_in_time"));

    // In all other levels, hide the first line, and move the second line to the middle.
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

// Called when the player presses the button that invites friends to the game.
void LevelInfoDialog::onInvite() {
    // A guest must log in to a social network first. So replace the pressed button with a connect button, and move it away from
    // the "Start" button.
    const bool isGuest = PellSocApi::isNO();
    if (isGuest) {
        rt::DisplayObject* const connectButton = SocialButtons::addConnectButtonForGuest(*this, "btnInvite");
        if (connectButton) connectButton->setX(connectButton->x() - connectButtonShift);
        return;
    }

    // Otherwise, close this dialog and open the dialog for invitations. Without an internet connection, networkAvailable() shows
    // a message.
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
    SingletonDialog::destruct();
}

// Called when the player has pressed "Start" and this dialog has closed. Starts the level.
void LevelInfoDialog::startLevel() {
    // Remember the level, so that restartLevel() can start it again after a loss.
    levelToPlay = shownLevel_;

    // Open the level. This takes effect two seconds later, when the loading screen covers the map.
    LevelNavigation::openLevel(shownLevel_);

    // A timed level begins with the dialog StartLevelOnTime. Create this dialog now, so that it can appear without a delay.
    const bool isTimed = Game::getLevelById(shownLevelNumber())["type"].text() == Game::ON_TIME;
    if (isTimed) StartLevelOnTime::getInstance();

    // Take a life from the player. They get it back if they win.
    LevelNavigation::spendLifeForLevel();

    // Show the loading screen in front of the map.
    LevelLoadingPanel::getInstance().show();
    Display::getInstance().startLoadingLevel(); // despite its name, only moves the loading screen to the front
}

// Called when the player has lost a level and wants to try it again. The loading screen covers the game at this moment.
void LevelInfoDialog::restartLevel() {
    // If the player has a life, take it and start the level.
    if (LevelNavigation::hasLife()) return LevelNavigation::spendLifeForLevel([] { LevelNavigation::openLevel(levelToPlay); });

    // Otherwise, show the map. switchScreen() also hides the loading screen.
    const bool isMapBehindLoadingScreen = Display::isMap();
    if (isMapBehindLoadingScreen)
        hideLoadingScreen();
    else
        Display::switchScreen(Display::MAP_SCREEN);

    // Offer new lives to the player. If they buy lives, they can play this level again.
    NoMoreLivesDialog::getInstance().showAndRestartLevel(levelToPlay["id"].integer());
}

} // namespace hollyfen
