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

// Manages the current player's quests. Their progress is kept in QuestMobileLocalStorage, and every change is sent there as a
// message. When the storage has changed, the manager reads the active quests again and dispatches NetworkEvent::QUEST. All this
// happens synchronously, and listeners may call the manager again. Therefore, loops must run over copies of the quest lists.
// Without a storage there are no quests, and the tracking functions have no effect.
class QuestManager : public rt::Dispatcher {
public:
    using Quests = std::vector<std::shared_ptr<QuestItem>>;
    static constexpr int LAST_QUEST_ID = 34; // quests with a higher id never start

    static QuestManager& instance();
    static bool hasInstance() { return instance_ != nullptr; }
    static void destructor();

    // `isQuestNew`: true if a quest is new. `isQuestDone`: true if a quest is done, but its reward was not paid yet. These flags
    // are static, because local notifications also read them in the main menu, where no manager exists.
    static inline bool isQuestNew = false, isQuestDone = false;
    static void checkQuestsForLocalPush();
    static void resetFlagsForLocalPush() { isQuestNew = isQuestDone = false; }

    // Skips an active quest: the player pays the price for skipping the quest and gets no reward. If the player has too little
    // gold, the window that sells gold opens instead. Does nothing if the quest is already done.
    static void buyQuest(int id);
    static void payReward(QuestItem& quest); // also completes the quest; does nothing unless the state is STATE_REWARD

    const std::shared_ptr<QuestMobileLocalStorage>& localStorage() const { return localStorage_; }
    void setLocalStorage(std::shared_ptr<QuestMobileLocalStorage> storage);
    void destructLocalStorage();

    rt::Value passed_quests() const;
    Quests active_quests() const { return activeQuests_; }
    std::shared_ptr<QuestItem> activeQuest(int id) const; // null: the quest is not active
    rt::Value getQuestConf(int id) const;                 // the quest's configuration; empty record: unknown id
    bool isPassed(int id) const;
    bool hasQuestState(int state) const;
    std::vector<std::shared_ptr<rt::DisplayObject>> questsList; // the quests' icons on the map, without their arrows

    // -- QuestManager_tracking.cpp: progress reported by the game; `key` is a constant of QuestEvent

    void trackStart(std::string_view key, int value, int itemId = -1);
    void trackProgress(std::string_view key, int value, int itemId = -1);
    void trackProgressOf(const QuestItem& quest, QuestConditionItem& condition, int value); // changes only this condition
    void trackProgressOnLevel(std::string_view key, int level);
    // Each progress message is saved and uploaded. To send fewer messages, a level collects its progress in two queues.
    void QueueTrackProgress(std::string_view key, int value, int itemId = -1); // counts even if the level is lost
    void SendQueue();
    void queueTrackProgressWinLevel(std::string_view key, int value); // counts only if the level is won
    void sendQueueAfterWin(bool apply = false);
    rt::Value queued() const; // returns the contents of both queues as a list of [key, sum, item id]
    void dropQueues();
    // Key in the save for the progress of a won level, in the format of queued(). It stays in the save until the player's quests
    // are loaded and countWon() applies it. For the key BOSS_ON_LEVEL, the item id is the number of the level.
    static constexpr const char* WON = "quest_counts";
    void countWon();

private:
    using Queue = std::map<std::pair<std::string, int>, int>; // maps event key and item id to the sum of the reported values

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
