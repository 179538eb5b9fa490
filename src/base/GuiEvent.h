#pragma once

#include "runtime/data/Event.h"

namespace hollyfen {

// What `Display::GLOBAL_DISPATCHER()` sends: something has changed that the interface shows.
class GuiEvent : public rt::Event {
public:
    static constexpr const char* UPDATE_MAP = "updateMap";
    static constexpr const char* UPDATE_MOVES = "UPDATE_MOVES"; // none, or the level's move limit
    static constexpr const char* UPDATE_TIME = "UPDATE_TIME";
    static constexpr const char* UPDATE_SCORE = "UPDATE_SCORE";
    static constexpr const char* UI_UPDATE_USER = "UI_UPDATE_USER";
    static constexpr const char* UI_UPDATE_FRIENDS = "UI_UPDATE_FRIENDS"; // none, or a friend's network id
    static constexpr const char* UI_UPDATE_DIALOG = "UI_UPDATE_DIALOG";
    static constexpr const char* UI_SHOW_BTN_CLOSE = "UI_SHOW_BTN_CLOSE";
    static constexpr const char* UI_ON_HIDE_COMPLETE_DIALOG = "UI_ON_HIDE_COMPLETE_DIALOG";
    static constexpr const char* TUTORIAL_COMPLETE = "tutorial_complete";
    static constexpr const char* END_GAME = "end_game";             // the end code
    static constexpr const char* BOOSTER_CHOOSE = "booster_choose"; // id of the armed booster, or 0

    explicit GuiEvent(std::string type, rt::Value param = {}, bool bubbles = false)
        : Event(std::move(type), std::move(param), bubbles) {}
    const rt::Value& param() const { return data; }
};

} // namespace hollyfen
