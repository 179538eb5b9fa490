#include "level/dialogs/LevelCompletedPopup.h"

#include "app/Display.h"
#include "base/GuiEvent.h"
#include "base/lang/LangManager.h"
#include "map/Map.h"

#include <sstream>

namespace hollyfen {

namespace {
constexpr double millisecondsOnScreen = 1000;
}

void LevelCompletedPopup::showNormal() {
    std::istringstream text(LangManager::get("message_level_completed")); // "LEVEL|COMPLETE!": two lines, separated by "|"
    std::string first, second;
    std::getline(text, first, '|');
    std::getline(text, second, '|');
    showWithText(first, second);
}

void LevelCompletedPopup::showBoss() {
    const std::string boss = LangManager::get("yelk"); // the text "BOSS"
    showWithText(boss, LangManager::get("defeated"));
}

void LevelCompletedPopup::showWithText(const std::string& first, const std::string& second) {
    firstLine_ = first;
    secondLine_ = second;
    Map::updateLivesFromSave(); // the player gets back the life that the level has cost
    Display::dispEvent(GuiEvent::UI_UPDATE_USER);
    show();
}

void LevelCompletedPopup::fillLayout() {
    setTextOf("tfWord1", firstLine_);
    setTextOf("tfWord2", secondLine_);
}

void LevelCompletedPopup::onShowCompleteHandler() {
    Dialog::onShowCompleteHandler();
    rt::timers().afterMilliseconds(millisecondsOnScreen, this, [this] { hide(); });
}

} // namespace hollyfen
