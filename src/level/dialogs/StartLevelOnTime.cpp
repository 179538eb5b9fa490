#include "level/dialogs/StartLevelOnTime.h"

#include "base/lang/LangManager.h"
#include "data/ShopListItems.h"
#include "level/BubbleMain.h"
#include "level/dialogs/ItemPicture.h"

namespace hollyfen {

void StartLevelOnTime::showDialog() {
    BubbleMain* const level = BubbleMain::getInstance();
    if (!level || !level->gdata) return destruct();
    onScreenLvOnTime = true;
    level->stopCountdown();
    seconds_ = level->gdata->timeLimit;
    show();
}

void StartLevelOnTime::fillLayout() {
    setTextOf("header", LangManager::get("level_on_time"));
    setTextOf("time", std::to_string(seconds_) + " " + LangManager::get("seconds"));
    onPress("btnStart", LangManager::get("button_start"), [this] { hide(); });
    if (const auto clock = ShopListItems::getInstance().getBoosterById(ShopListItems::ADD_TIME))
        showItemPicture(*this, clock->iconTexture());
}

void StartLevelOnTime::hide() {
    Dialog::hide();
    if (closed()) onScreenLvOnTime = false;
}

void StartLevelOnTime::onHideCompleteHandler() {
    Dialog::onHideCompleteHandler();
    if (BubbleMain* const level = BubbleMain::getInstance(); level && level->gdata) level->startCountdown();
}

void StartLevelOnTime::destruct() {
    if (existingInstance() == this) onScreenLvOnTime = false;
    SingleDialog::destruct();
}

} // namespace hollyfen
