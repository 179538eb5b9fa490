#pragma once

#include "runtime/data/Event.h"
#include "runtime/data/Value.h"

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

// Manages the current player's quests. Each report of progress can change the lists of quests, so loops must run over copies of
// these lists.
class QuestManager : public rt::EventDispatcher {
public:
    using Quests = std::vector<std::shared_ptr<QuestItem>>;
    static constexpr int LAST_QUEST_ID = 34; // quests with a higher id never start

    static QuestManager& instance();
    static bool hasInstance() { return instance_ != nullptr; }
    static void releaseInstance();

    // `isQuestNew`: there is a new quest. `isQuestDone`: a quest is finished, but its reward was not paid yet. The local
    // notifications use these flags after the QuestManager has been destroyed.
    static inline bool isQuestNew = false, isQuestDone = false;
    static void checkQuestsForLocalPush();
    static void resetFlagsForLocalPush() { isQuestNew = isQuestDone = false; }

    // Skips an active quest for gold, without a reward. If the player has too little gold, opens the window that sells gold.
    static void buyQuest(int id);
    static void payReward(QuestItem& quest); // if the state is STATE_REWARD, pays the reward and completes the quest

    const std::shared_ptr<QuestMobileLocalStorage>& localStorage() const { return localStorage_; }
    void setLocalStorage(std::shared_ptr<QuestMobileLocalStorage> storage);
    void destructLocalStorage();

    rt::Value passed_quests() const;
    Quests active_quests() const { return activeQuests_; }
    std::shared_ptr<QuestItem> activeQuest(int id) const; // returns null if the quest is not active
    rt::Value getQuestConf(int id) const;                 // returns the quest's configuration; empty record: unknown id
    bool isPassed(int id) const;
    bool hasQuestState(int state) const;
    std::vector<std::shared_ptr<rt::DisplayObject>> questsList; // the pictures in the quests' icons on the map

    // -- QuestManager_tracking.cpp: reporting progress. `key` is always a constant of QuestEvent.

    void trackStart(std::string_view key, int value, int itemId = -1);
    void trackProgress(std::string_view key, int value, int itemId = -1);
    // Reports progress for a single condition of a single quest.
    void trackProgressOf(const QuestItem& quest, QuestConditionItem& condition, int value);
    void trackProgressOnLevel(std::string_view key, int level); // reports a won level to all conditions that list this level
    // To save and upload less often, a running level collects its progress in two queues. The first queue counts even if the
    // player loses.
    void QueueTrackProgress(std::string_view key, int value, int itemId = -1);
    void SendQueue(); // reports the progress that QueueTrackProgress() has collected, and empties this queue
    // The second queue is for progress that counts only if the player wins the level.
    void queueTrackProgressWinLevel(std::string_view key, int value);
    void sendQueueAfterWin(bool apply = false); // empties the second queue; reports its progress only if `apply` is true
    rt::Value queuedProgress() const;           // returns the contents of both queues as a list of [key, sum, item id]
    void clearQueues();
    // Name of the member of the save that stores the quest progress from a won level. The progress has the format of
    // queuedProgress(). It stays in the save until applyPendingProgress() reports it to the quests.
    static constexpr const char* PENDING_PROGRESS_KEY = "quest_counts";
    void applyPendingProgress(); // reports the progress that is stored under PENDING_PROGRESS_KEY, and removes it from the save

private:
    struct CountedEvent {
        std::string key; // a constant of QuestEvent
        int itemId;      // id of the item that the event is about; -1: none. For BOSS_ON_LEVEL, the number of the level
        auto operator<=>(const CountedEvent&) const = default;
    };
    using ProgressQueue = std::map<CountedEvent, int>; // the value is the sum of all reported values
    struct StoredQuest {
        std::shared_ptr<QuestItem> quest;
        rt::Value record; // the quest's data in the storage
    };

    QuestManager() = default;
    static bool areQuestsEnabled(const char* call);
    void init();
    void initInActiveQuests();
    void onStorageChange(const rt::Event& event);
    std::vector<StoredQuest> readActiveQuests();
    void reloadQuests();
    void checkQuestProgress();
    void destroyQuests();
    std::shared_ptr<QuestItem> createQuestWithListener(const rt::Value& record);
    void onStateChange(QuestItem& quest);
    void startQuest(const std::shared_ptr<QuestItem>& quest);
    void completeQuest(const std::shared_ptr<QuestItem>& quest);
    void saveQuestState(const char* action, const QuestItem& quest);
    void saveQuestChange(const rt::Value& message);
    bool updateActiveQuests(std::string_view key, int value, int itemId);
    void countWin(const QuestItem& quest, QuestConditionItem& condition, int level);
    void addOneToProgress(const QuestItem& quest, QuestConditionItem& condition);
    void trackAllProgress(const ProgressQueue& queue);

    static inline std::shared_ptr<QuestManager> instance_;
    std::shared_ptr<QuestMobileLocalStorage> localStorage_;
    Quests activeQuests_, inActiveQuests_;
    ProgressQueue dataToSend_, dataToSendWinLevel_;
    int justDeletedQuestId_ = -1; // the quest that was completed last; ignored even if the storage still lists it as active
    bool isCheckingQuests_ = false, mustCheckQuestsAgain_ = false;
};

} // namespace hollyfen
