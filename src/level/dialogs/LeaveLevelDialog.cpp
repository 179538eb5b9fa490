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

void giveUp() {
    if (BubbleMain* const level = BubbleMain::getInstance()) level->surrender();
}

void openLostLevel(const std::shared_ptr<Game>& record) {
    if (record->type == Game::ON_BOSS) {
        BossLooseDialog& window = BossLooseDialog::getInstance();
        window.game = record;
        window.onClose = &giveUp;
        window.show();
    } else {
        RetryLevelDialog& window = RetryLevelDialog::getInstance();
        window.level = record->level;
        window.onClose = &giveUp;
        window.show();
    }
}

} // namespace

void LeaveLevelDialog::hideAny() {
    QuitLevelDialog::hideIfAny();
    QuitLevelWithAmuletDialog::hideIfAny();
}

void LeaveLevelDialog::show() {
    if (MegaHarvesterPanel::PanelOnScreen || MegaHarvest::isActive()) return;
    Dialog::show();
    if (Root3d::instance) Root3d::instance->add(layer()); // moves the layer of all dialogs in front of the level
}

void LeaveLevelDialog::fill() {
    setTextOf(names().title, LangManager::get(isWon() ? "see_you" : "want_to_go"));
    getChild("picture").setVisible(!isWon());
    getChild("picture_won").setVisible(isWon());
    onPress(names().goOn, LangManager::get("button_continue"), [this] { goOn(); });
    onPress(names().leave, LangManager::get("button_quit"), [this] { leave(); });
}

// Returns true if the targets are already met. This only happens in timed levels after level 10, which continue until the time is
// up.
bool LeaveLevelDialog::isWon() { return BubbleField::getInstance() && levelTargets().checkTargets(); }

void LeaveLevelDialog::disarm() {
    for (const char* const button : {names().goOn, names().leave}) getChild(button).off(Button::TRIGGERED, this);
}

void LeaveLevelDialog::goOn() {
    disarm();
    BubbleMain* const level = BubbleMain::getInstance();
    if (level && level->gdata->type == Game::ON_TIME) {
        level->pause(false);
        level->startCountdown();
    }
    hide();
}

void LeaveLevelDialog::leave() {
    if (BubbleMain* const level = BubbleMain::getInstance(); level && isWon()) {
        level->endGame(BubbleMain::END_GAME_WIN, false);
    } else if (level) {
        reportLeaving();
        // Stop the field. Otherwise, the countdown or a running turn could end the level a second time.
        if (level->field()) level->field()->stopGame();
        openLostLevel(level->gdata);
    }
    disarm();
    hide();
}

void LeaveLevelDialog::reportLeaving() {
    QuestManager::instance().SendQueue();
    KontagentApiWrapperMobile::instance().trackEvent("levelexit/" + std::to_string(BubbleMain::getInstance()->gdata->level));
}

void LeaveLevelDialog::onHideCompleteHandler() {
    if (BubbleMain* const level = BubbleMain::getInstance()) level->pause(false);
    Dialog::onHideCompleteHandler();
}

} // namespace hollyfen
