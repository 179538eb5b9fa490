#include "level/dialogs/LeaveLevelDialog.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "base/lang/LangManager.h"
#include "level/BubbleMain.h"
#include "level/LevelTargets.h"
#include "level/dialogs/QuitLevelDialog.h"
#include "level/dialogs/QuitLevelWithAmuletDialog.h"
#include "level/dialogs/RetryLevelDialog.h"
#include "level/dialogs/boss/BossLooseDialog.h"
#include "level/field/BubbleField.h"
#include "level/hud/MegaHarvesterPanel.h"
#include "level/mechanics/MegaHarvest.h"
#include "quests/QuestManager.h"
#include "toolkit/Root3d.h"
#include "toolkit/buttons/Button.h"

namespace hollyfen {
namespace {

void reportGivenUpLevel() {
    if (BubbleMain* const level = BubbleMain::getInstance()) level->reportSurrender();
}

// Called when the player has given up a level. Opens the dialog in which they can try the level again or return to the map. A
// level with a boss has its own dialog. `record` describes the level.
void openLevelLostDialog(const std::shared_ptr<Game>& record) {
    // In both cases, report the loss when the dialog has closed.
    if (record->type == Game::ON_BOSS) {
        BossLooseDialog& window = BossLooseDialog::getInstance();
        window.game = record;
        window.onClose = &reportGivenUpLevel;
        window.show();
    } else {
        RetryLevelDialog& window = RetryLevelDialog::getInstance();
        window.level = record->level;
        window.onClose = &reportGivenUpLevel;
        window.show();
    }
}

} // namespace

void LeaveLevelDialog::hideAnyOpen() {
    QuitLevelDialog::hideIfOpen();
    QuitLevelWithAmuletDialog::hideIfOpen();
}

void LeaveLevelDialog::show() {
    const bool isBonusRound = MegaHarvesterPanel::PanelOnScreen || MegaHarvest::isActive();
    if (isBonusRound) return; // the level is already won and ends by itself
    Dialog::show();
    if (Root3d::instance) Root3d::instance->add(layer()); // moves the layer of all dialogs in front of the level
}

void LeaveLevelDialog::fillLayout() {
    setTextOf(childNames().title, LangManager::get(isLevelWon() ? "see_you" : "want_to_go"));
    getChild("picture").setVisible(!isLevelWon());
    getChild("picture_won").setVisible(isLevelWon());
    onPress(childNames().continueButton, LangManager::get("button_continue"), [this] { continueLevel(); });
    onPress(childNames().leaveButton, LangManager::get("button_quit"), [this] { leaveLevel(); });
}

// Returns true if the targets are already met. This only happens in timed levels after level 10, which continue until the time is
// up.
bool LeaveLevelDialog::isLevelWon() { return BubbleField::getInstance() && levelTargets().checkTargets(); }

void LeaveLevelDialog::disableButtons() {
    for (const char* const button : {childNames().continueButton, childNames().leaveButton})
        getChild(button).off(Button::TRIGGERED, this);
}

// This dialog asks whether the player wants to leave the level. Called when the player wants to stay.
void LeaveLevelDialog::continueLevel() {
    disableButtons(); // the player can answer only once

    // In a timed level, the countdown continues immediately, even while this dialog is still closing.
    BubbleMain* const level = BubbleMain::getInstance();
    const bool isTimed = level && level->gameState->type == Game::ON_TIME;
    if (isTimed) {
        level->setPaused(false);
        level->startCountdown();
    }

    // Close the dialog. All other levels continue when it has closed, see onHideCompleteHandler().
    hide();
}

// This dialog asks whether the player wants to leave the level. Called when the player wants to leave.
void LeaveLevelDialog::leaveLevel() {
    if (BubbleMain* const level = BubbleMain::getInstance(); level && isLevelWon()) {
        // The targets are already met, so the player wins. Show the results at once, without a celebration on the field.
        level->endGame(BubbleMain::END_GAME_WIN, BubbleMain::EndStep::ResultsOfWin);
    } else if (level) {
        // The player loses. Stop the field first. Otherwise, the countdown or a running turn could end the level a second time.
        trackLevelExit();
        if (level->field()) level->field()->stopGame();
        openLevelLostDialog(level->gameState);
    }

    // Close this dialog. The dialog about the won or lost level appears afterwards.
    disableButtons();
    hide();
}

void LeaveLevelDialog::trackLevelExit() {
    QuestManager::instance().SendQueue();
    KontagentApiWrapperMobile::instance().trackEvent("levelexit/" + std::to_string(BubbleMain::getInstance()->gameState->level));
}

void LeaveLevelDialog::onHideCompleteHandler() {
    if (BubbleMain* const level = BubbleMain::getInstance()) level->setPaused(false);
    Dialog::onHideCompleteHandler();
}

} // namespace hollyfen
