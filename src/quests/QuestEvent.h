#pragma once

namespace hollyfen {

// What quests count. Not built yet.
struct QuestEvent {
    static constexpr const char* KILL_SAND_WORM = "kill_sand_worm";
};

} // namespace hollyfen
