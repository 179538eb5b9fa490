#include "level/dialogs/LevelCompletedPopup.h"

#include "app/Display.h"
#include "base/GuiEvent.h"
#include "base/lang/LangManager.h"
#include "map/Map.h"

namespace hollyfen {

namespace {
constexpr double shownTime = 1000; // milliseconds
}

void LevelCompletedPopup::showNormal() {
    const std::string words = LangManager::get("message_level_completed");
    const std::size_t border = words.find('|');
    greet(words.substr(0, border),
          border == std::string::npos ? "" : words.substr(border + 1, words.find('|', border + 1) - border - 1));
}

void LevelCompletedPopup::showBoss() { greet(LangManager::get("yelk"), LangManager::get("defeated")); }

void LevelCompletedPopup::greet(const std::string& first, const std::string& second) {
    first_ = first, second_ = second;
    Map::creditLives();
    Display::dispEvent(GuiEvent::UI_UPDATE_USER);
    show();
}

void LevelCompletedPopup::fill() {
    setTextOf("tfWord1", first_);
    setTextOf("tfWord2", second_);
}

void LevelCompletedPopup::onShowCompleteHandler() {
    Dialog::onShowCompleteHandler();
    rt::timers().after(shownTime, this, [this] { hide(); });
}

} // namespace hollyfen
