#pragma once

namespace hollyfen {

// Not built yet.
struct NetworkEvent {
    static constexpr const char* UPDATE_USER = "update_user";
    static constexpr const char* UPDATE_USER_BOOSTERS = "update_user_boosters";
};

} // namespace hollyfen
