#pragma once

namespace hollyfen {

// Not built yet.
class QuestItem {
public:
    static constexpr int NEW = 1, DONE = 4, REWARD = 5;
};

} // namespace hollyfen
