#pragma once

#include "quests/QuestConditionItem.h"

#include <array>

namespace hollyfen {

// A quest with its conditions and its reward. The state can only advance. Each state change dispatches
// QuestEvent::QUEST_STATE_CHANGE; its listeners may change the state again or destroy the quest. A destroyed quest has the id -1.
class QuestItem : public rt::Dispatcher, public std::enable_shared_from_this<QuestItem> {
public:
    using Conditions = std::vector<std::shared_ptr<QuestConditionItem>>;
    static constexpr int STATE_INACTIVE = 0; // the start conditions are not met yet
    static constexpr int STATE_NEW = 1;      // shown on the map; progress does not count until the player taps the quest's icon
    static constexpr int STATE_PENDING = 2;  // only occurs in stored records
    static constexpr int STATE_ACTIVE = 3;
    static constexpr int STATE_DONE = 4;
    static constexpr int STATE_REWARD = 5;   // the quest's window offers the reward
    static constexpr int STATE_COMPLETE = 6; // the reward was paid, or the player has skipped the quest
    static constexpr std::array updateStateList{STATE_PENDING, STATE_ACTIVE, STATE_DONE, STATE_REWARD};
    static constexpr const char* REWARD_BOOSTERS = "boosters";

    struct Reward {
        std::string type = "seeds"; // only selects the picture; the reward is always paid in gold
        int count = -1, id = -1;
    };

    static std::shared_ptr<QuestItem> factory(const rt::Value& record); // null: `record` is not a record
    static QuestConditionItem* getConditionByType(std::string_view type, const Conditions& list);

    int quest_id = -1, skipPrice = -1;
    std::string title = "title", description = "description", giver = "cat";
    bool needSocialConnect = false, quest_need_connect_soc = false;
    Reward reward;
    Conditions start_conditions, complete_conditions;
    bool forceUpdate = false; // true: the next setState() dispatches its event even if the state stays the same

    // Members that are missing in the record keep their values, except for `quest_id` and `skipPrice`. Conditions are matched by
    // their ids.
    void setData(const rt::Value& record);
    int state() const { return state_; }
    void setState(int state);
    std::string firstKey() const; // type of the first completion condition; empty: there is none

    void waitForStart();
    void waitForComplete();
    void checkComplete();
    void release(); // stops listening to its conditions
    void destroy();

private:
    void checkStart();
    void merge(const rt::Value& records, Conditions& list);

    int state_ = -1;
};

} // namespace hollyfen
