#include "level/dialogs/StartLevelOnTime.h"

#include "base/lang/LangManager.h"
#include "data/ShopListItems.h"
#include "level/BubbleMain.h"
#include "level/dialogs/ItemPicture.h"

namespace hollyfen {

// Shows the time limit before a timed level begins. The countdown starts when the dialog has closed.
void StartLevelOnTime::showDialog() {
    BubbleMain* const level = BubbleMain::getInstance();
    if (!level || !level->gameState) return destruct(); // no level is running
    onScreenLvOnTime = true;
    level->stopCountdown();
    timeLimitSeconds_ = level->gameState->timeLimit;
    show();
}

void StartLevelOnTime::fillLayout() {
    setTextOf("header", LangManager::get("level_on_time"));
    setTextOf("time", std::to_string(timeLimitSeconds_) + " " + LangManager::get("seconds"));
    onPress("btnStart", LangManager::get("button_start"), [this] { hide(); });
    if (const auto clock = ShopListItems::getInstance().getBoosterById(ShopListItems::ADD_TIME))
        showItemPicture(*this, clock->iconTexture());
}

void StartLevelOnTime::hide() {
    Dialog::hide();
    if (isClosingOrClosed()) onScreenLvOnTime = false;
}

void StartLevelOnTime::onHideCompleteHandler() {
    Dialog::onHideCompleteHandler();
    if (BubbleMain* const level = BubbleMain::getInstance(); level && level->gameState) level->startCountdown();
}

void StartLevelOnTime::destruct() {
    if (existingInstance() == this) onScreenLvOnTime = false;
    SingletonDialog::destruct();
}

} // namespace hollyfen
