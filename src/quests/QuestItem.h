#pragma once

#include "quests/QuestConditionItem.h"

#include <array>

namespace hollyfen {

// A task with a reward. Its state never goes back, and it tells every step (QuestEvent::QUEST_STATE_CHANGE). Whoever hears of a
// step may take the next one, or destroy it; a destroyed quest has the id -1.
class QuestItem : public rt::Dispatcher, public std::enable_shared_from_this<QuestItem> {
public:
    using Conditions = std::vector<std::shared_ptr<QuestConditionItem>>;
    static constexpr int STATE_INACTIVE = 0; // waits for its start
    static constexpr int STATE_NEW = 1;      // is offered; nothing counts before the player has looked at it
    static constexpr int STATE_PENDING = 2;  // only a stored record brings this
    static constexpr int STATE_ACTIVE = 3;
    static constexpr int STATE_DONE = 4;
    static constexpr int STATE_REWARD = 5;   // its window has offered the reward
    static constexpr int STATE_COMPLETE = 6; // paid or skipped
    static constexpr std::array updateStateList{STATE_PENDING, STATE_ACTIVE, STATE_DONE, STATE_REWARD};
    static constexpr const char* REWARD_BOOSTERS = "boosters";

    struct Reward {
        std::string type = "seeds"; // chooses the picture: what is paid is always gold
        int count = -1, id = -1;
    };

    static std::shared_ptr<QuestItem> factory(const rt::Value& record); // none for no record
    static QuestConditionItem* getConditionByType(std::string_view type, const Conditions& list);

    int quest_id = -1, skipPrice = -1;
    std::string title = "title", description = "description", giver = "cat";
    bool needSocialConnect = false, quest_need_connect_soc = false;
    Reward reward;
    Conditions start_conditions, complete_conditions;
    bool forceUpdate = false; // setting the present state tells it once more

    void setData(const rt::Value& record); // what the record lacks stays; conditions are matched by their ids
    int state() const { return state_; }
    void setState(int state);
    std::string firstKey() const; // of its first task, or empty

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
