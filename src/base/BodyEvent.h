#pragma once

#include "runtime/data/Event.h"

namespace hollyfen {

// General events, dispatched on `Connection::GLOBAL_DISPATCHER()`. Listeners must take an rt::Event&, not a BodyEvent&, because
// some events are dispatched as a plain rt::Event.
class BodyEvent : public rt::Event {
public:
    static constexpr const char* NOTIFICATION_STATUS = "NOTIFICATION_STATUS";
    static constexpr const char* PAYMENT_STATUS = "PAYMENT_STATUS";
    static constexpr const char* COINS_ACTION_TICK = "coins_action_tick"; // data: seconds until the gold sale ends
    static constexpr const char* COINS_ACTION_COMPLETE = "coins_action_complete";
    static constexpr const char* MINESWEEPER_ACTION_TICK = "minesweeper_action_tick";
    static constexpr const char* MINESWEEPER_ACTION_COMPLETE = "minesweeper_action_complete";
    static constexpr const char* MINESWEEPER_ACTION_UPDATE = "minesweeper_action_update";
    static constexpr const char* SAVE_PROGRESS = "save_progress"; // tells SharedManager to write all stores to disk

    using rt::Event::Event;
};

} // namespace hollyfen
