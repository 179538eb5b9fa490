#include "level/dialogs/LevelCompletedPopup.h"

#include "app/Display.h"
#include "base/GuiEvent.h"
#include "base/lang/LangManager.h"
#include "map/Map.h"

namespace hollyfen {

namespace {
constexpr double millisecondsOnScreen = 1000;
}

void LevelCompletedPopup::showNormal() {
    const std::string words = LangManager::get("message_level_completed");
    const std::size_t border = words.find('|');
    showWithText(words.substr(0, border),
                 border == std::string::npos ? "" : words.substr(border + 1, words.find('|', border + 1) - border - 1));
}

void LevelCompletedPopup::showBoss() { showWithText(LangManager::get("yelk"), LangManager::get("defeated")); }

void LevelCompletedPopup::showWithText(const std::string& first, const std::string& second) {
    firstLine_ = first, secondLine_ = second;
    Map::updateLivesFromSave();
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
