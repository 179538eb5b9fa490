#pragma once

namespace hollyfen {

// Types of the events on `Connection::GLOBAL_DISPATCHER` that carry free data.
struct BodyEvent {
    static constexpr const char* NOTIFICATION_STATUS = "NOTIFICATION_STATUS";
    static constexpr const char* PAYMENT_STATUS = "PAYMENT_STATUS";
    static constexpr const char* COINS_ACTION_TICK = "coins_action_tick"; // seconds left of the offer
    static constexpr const char* COINS_ACTION_COMPLETE = "coins_action_complete";
    static constexpr const char* MINESWEEPER_ACTION_TICK = "minesweeper_action_tick";
    static constexpr const char* MINESWEEPER_ACTION_COMPLETE = "minesweeper_action_complete";
    static constexpr const char* MINESWEEPER_ACTION_UPDATE = "minesweeper_action_update";
    static constexpr const char* SAVE_PROGRESS = "save_progress";
};

} // namespace hollyfen
