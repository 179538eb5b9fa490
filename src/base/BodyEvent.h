#pragma once

#include "runtime/data/Event.h"

namespace hollyfen {

// The application's general event, sent on `Connection::GLOBAL_DISPATCHER()`. What it carries is the event's `data`. Listeners
// take an rt::Event&: who has nothing to add sends the type alone.
class BodyEvent : public rt::Event {
public:
    static constexpr const char* NOTIFICATION_STATUS = "NOTIFICATION_STATUS";
    static constexpr const char* PAYMENT_STATUS = "PAYMENT_STATUS";
    static constexpr const char* COINS_ACTION_TICK = "coins_action_tick"; // seconds left of the offer
    static constexpr const char* COINS_ACTION_COMPLETE = "coins_action_complete";
    static constexpr const char* MINESWEEPER_ACTION_TICK = "minesweeper_action_tick";
    static constexpr const char* MINESWEEPER_ACTION_COMPLETE = "minesweeper_action_complete";
    static constexpr const char* MINESWEEPER_ACTION_UPDATE = "minesweeper_action_update";
    static constexpr const char* SAVE_PROGRESS = "save_progress"; // every opened store is written to disk

    using rt::Event::Event;
};

} // namespace hollyfen
