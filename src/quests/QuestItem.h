#pragma once

#include "quests/QuestConditionItem.h"

#include <array>

namespace hollyfen {

// A quest with its conditions and its reward.
class QuestItem : public rt::EventDispatcher, public std::enable_shared_from_this<QuestItem> {
public:
    using Conditions = std::vector<std::shared_ptr<QuestConditionItem>>;
    static constexpr int STATE_INACTIVE = 0; // the start conditions are not met yet
    static constexpr int STATE_NEW = 1;      // the player has not tapped the quest's icon yet; progress is not counted
    static constexpr int STATE_PENDING = 2;  // the game never sets this state, but stored quests can have it
    static constexpr int STATE_ACTIVE = 3;   // progress is counted
    static constexpr int STATE_DONE = 4;     // all conditions are met
    static constexpr int STATE_REWARD = 5;   // the quest's window offers the reward
    static constexpr int STATE_COMPLETE = 6; // the reward was paid, or the player has skipped the quest
    static constexpr std::array updateStateList{STATE_PENDING, STATE_ACTIVE, STATE_DONE, STATE_REWARD};
    static constexpr const char* REWARD_BOOSTERS = "boosters";

    struct Reward {
        std::string type = "seeds"; // selects the picture of the reward; the player always receives gold
        int count = -1, id = -1;
    };

    // Creates a quest from its stored data. Returns null if this data is not a record.
    static std::shared_ptr<QuestItem> create(const rt::Value& record);
    static QuestConditionItem* getConditionByType(std::string_view type, const Conditions& list);

    int quest_id = -1, skipPrice = -1;
    std::string title = "title", description = "description", giver = "cat";
    bool needSocialConnect = false;      // true: the quest's window has a button for a login, or for inviting friends
    bool quest_need_connect_soc = false; // not used at present
    Reward reward;
    Conditions start_conditions, complete_conditions;
    // True: the next setState() dispatches its event even if the state stays the same. At present, the game never sets this to
    // true.
    bool forceUpdate = false;

    // Reads the quest from its stored data. Missing values do not change the members, except that `quest_id` and `skipPrice`
    // become 0.
    void setData(const rt::Value& record);
    bool isDestroyed() const { return quest_id < 0; } // true after destroy()
    int state() const { return state_; }
    // Does nothing if `state` is lower than the current state. The listeners of QUEST_STATE_CHANGE can change the state again or
    // destroy this quest.
    void setState(int state);
    std::string firstConditionType() const; // returns the type of the first condition for completing the quest; empty: none

    void waitForStart();
    void waitForComplete();
    void checkComplete();
    void removeConditionListeners(); // removes this quest's listeners from its conditions
    void destroy();                  // sets `quest_id` to -1, dispatches QUEST_DESTROY and deletes the conditions

private:
    void checkStartConditions();
    void readTextsAndReward(const rt::Value& record);
    void mergeConditions(const rt::Value& records, Conditions& list);

    int state_ = -1;
};

} // namespace hollyfen
