#pragma once

namespace hollyfen {

// Must be called for new QuestItem objects: progress towards their start is not saved.
class StartCheckers {
public:
    static void checkPlayerLvl();
    static void checkCompletedQuests();
};

} // namespace hollyfen
