#include "level/dialogs/LevelCompletedPopup.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/GuiEvent.h"
#include "base/lang/LangManager.h"
#include "runtime/display/Text.h"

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
    getChild<rt::Text>("tfWord1").setText(first);
    getChild<rt::Text>("tfWord2").setText(second);
    ++Main::player.life;
    Display::dispEvent(GuiEvent::UI_UPDATE_USER);
    show();
}

void LevelCompletedPopup::onShowCompleteHandler() {
    Dialog::onShowCompleteHandler();
    rt::timers().after(shownTime, this, [this] { hide(); });
}

} // namespace hollyfen
