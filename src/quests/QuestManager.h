#pragma once

#include <memory>
#include <string_view>

namespace hollyfen {

class QuestMobileLocalStorage;

// Not built yet.
class QuestManager {
public:
    static QuestManager& instance() {
        static QuestManager manager;
        return manager;
    }
    std::shared_ptr<QuestMobileLocalStorage> localStorage;      // none before the first quests
    static inline bool isQuestNew = false, isQuestDone = false; // for the notifications
    static bool hasInstance() { return false; }
    bool hasQuestState(int) const { return false; }
    static void checkQuestsForLocalPush() {}
    static void resetFlagsForLocalPush() { isQuestNew = isQuestDone = false; }
    static void destructor() {}
    void trackProgress(std::string_view, int, int = -1) {}
    void trackStart(std::string_view, int) {}
    void trackProgressOnLevel(std::string_view, int) {}
    void QueueTrackProgress(std::string_view, int, int = -1) {} // counted when the level ends
    void queueTrackProgressWinLevel(std::string_view, int) {}   // counted only when it is won
    void SendQueue() {}
    void sendQueueAfterWin(bool = false) {}
};

} // namespace hollyfen
