#pragma once

#include "runtime/data/Event.h"

namespace hollyfen {

// Events for the user interface, dispatched on `Display::GLOBAL_DISPATCHER()`. Most of them report that a displayed value has
// changed. `param()` returns the event's value.
class GuiEvent : public rt::Event {
public:
    static constexpr const char* UPDATE_MAP = "updateMap";
    static constexpr const char* UPDATE_MOVES = "UPDATE_MOVES"; // param: how many moves the level allows; may be absent
    static constexpr const char* UPDATE_TIME = "UPDATE_TIME";
    static constexpr const char* UPDATE_SCORE = "UPDATE_SCORE";
    static constexpr const char* UI_UPDATE_USER = "UI_UPDATE_USER";
    static constexpr const char* UI_UPDATE_FRIENDS = "UI_UPDATE_FRIENDS"; // param: a friend's id; may be absent
    static constexpr const char* UI_UPDATE_DIALOG = "UI_UPDATE_DIALOG";
    static constexpr const char* UI_SHOW_BTN_CLOSE = "UI_SHOW_BTN_CLOSE";
    static constexpr const char* UI_ON_HIDE_COMPLETE_DIALOG = "UI_ON_HIDE_COMPLETE_DIALOG";
    static constexpr const char* TUTORIAL_COMPLETE = "tutorial_complete";
    static constexpr const char* END_GAME = "end_game"; // param: the level's result, a BubbleMain::END_GAME_... constant
    static constexpr const char* BOOSTER_CHOOSE = "booster_choose"; // param: id of the selected booster; 0: none

    explicit GuiEvent(std::string type, rt::Value param = {}, bool bubbles = false)
        : Event(std::move(type), std::move(param), bubbles) {}
    const rt::Value& param() const { return data; }
};

} // namespace hollyfen
