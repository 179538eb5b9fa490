#pragma once

#include "runtime/data/Event.h"

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace rt {
class DisplayObject;
}

namespace hollyfen {

class QuestConditionItem;
class QuestItem;
class QuestMobileLocalStorage;

// The present player's quests. The storage holds the truth: every step is a message to it, and whenever it has changed, the
// active quests are read again and NetworkEvent::QUEST is sent. All of that happens inside the call that began it, which may come
// back here; so every pass goes over a copy of its list. Without a storage there are no quests, and tracking changes nothing.
class QuestManager : public rt::Dispatcher {
public:
    using Quests = std::vector<std::shared_ptr<QuestItem>>;
    static constexpr int LAST_QUEST_ID = 34; // later ones of the configuration never start

    static QuestManager& instance();
    static bool hasInstance() { return instance_ != nullptr; }
    static void destructor();

    // For the notifications, which may be planned on the menu, where there is no manager.
    static inline bool isQuestNew = false, isQuestDone = false;
    static void checkQuestsForLocalPush();
    static void resetFlagsForLocalPush() { isQuestNew = isQuestDone = false; }

    // Ends an active quest without its reward. Short of gold the bank opens; one that is done by now is left as it is.
    static void buyQuest(int id);
    static void payReward(QuestItem& quest); // and completes it; nothing unless it offers its reward

    const std::shared_ptr<QuestMobileLocalStorage>& localStorage() const { return localStorage_; }
    void setLocalStorage(std::shared_ptr<QuestMobileLocalStorage> storage);
    void destructLocalStorage();

    rt::Value passed_quests() const;
    Quests active_quests() const { return activeQuests_; }
    std::shared_ptr<QuestItem> activeQuest(int id) const; // or none
    rt::Value getQuestConf(int id) const;                 // or an empty record
    bool isPassed(int id) const;
    bool hasQuestState(int state) const;
    std::vector<std::shared_ptr<rt::DisplayObject>> questsList; // the icons on the map, without their arrows

    // -- QuestManager_tracking.cpp: what the game reports, by the keys of QuestEvent

    void trackStart(std::string_view key, int value, int itemId = -1);
    void trackProgress(std::string_view key, int value, int itemId = -1);
    void trackProgressOf(const QuestItem& quest, QuestConditionItem& condition, int value); // of this one alone
    void trackProgressOnLevel(std::string_view key, int level);
    // Every message is saved and uploaded, so a level adds up what it has to report.
    void QueueTrackProgress(std::string_view key, int value, int itemId = -1); // counts when the level ends
    void SendQueue();
    void queueTrackProgressWinLevel(std::string_view key, int value); // counts only when it is won
    void sendQueueAfterWin(bool apply = false);
    rt::Value queued() const; // both queues: a list of [key, sum, item]
    void dropQueues();
    // Such a list waits in the save from a win until its quests are there. It may name the level of a boss as the item.
    static constexpr const char* WON = "quest_counts";
    void countWon();

private:
    using Queue = std::map<std::pair<std::string, int>, int>; // key and item to sum

    QuestManager() = default;
    static bool isEnabled(const char* call);
    void init();
    void initInActiveQuests();
    void onStorageChange(const rt::Event& event);
    void reload();
    void runCheckers();
    void dropQuests();
    std::shared_ptr<QuestItem> watch(const rt::Value& record);
    void onStateChange(QuestItem& quest);
    void start(const std::shared_ptr<QuestItem>& quest);
    void complete(const std::shared_ptr<QuestItem>& quest);
    void sendState(const char* action, const QuestItem& quest);
    void send(const rt::Value& message);
    void applyQueue(const Queue& queue);

    static inline std::shared_ptr<QuestManager> instance_;
    std::shared_ptr<QuestMobileLocalStorage> localStorage_;
    Quests activeQuests_, inActiveQuests_;
    Queue dataToSend_, dataToSendWinLevel_;
    int justDeletedQuestId_ = -1;
    bool checking_ = false, checkAgain_ = false;
};

} // namespace hollyfen
