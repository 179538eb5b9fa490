#pragma once

#include <string_view>

namespace hollyfen {

// Not built yet.
class QuestManager {
public:
    static QuestManager& instance() {
        static QuestManager manager;
        return manager;
    }
    void trackProgress(std::string_view, int, int = -1) {}
};

} // namespace hollyfen
