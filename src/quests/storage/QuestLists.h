#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// The player's quests in the format of the save and the server: {"activeQuests": [records], "passedQuests": [ids]}.
class QuestLists {
public:
    // Does not copy `data`, but shares it with the caller. The constructor removes invalid entries from `data`.
    explicit QuestLists(rt::Value data = {});

    const rt::Value& data() const { return data_; }
    // These two functions return the lists themselves, not copies.
    rt::Value activeQuests() const { return data_["activeQuests"]; }
    rt::Value passedQuests() const { return data_["passedQuests"]; }
    rt::Value recordOf(int id) const; // returns the quest's record, or an absent value if the quest is not active
    bool isPassed(int id) const { return passedQuests().indexOf(id) >= 0; }

    void setState(int id, int state) { recordOf(id).set("state", state); } // `id` must be the id of an active quest
    void markPassed(int id); // removes the quest from the active quests, and adds its id to the passed quests
    // Adds the quests of `other`. If both objects contain a quest, the higher state is kept. If the states are equal, the higher
    // progress is kept.
    void merge(const QuestLists& other);

private:
    void addReceivedQuest(const rt::Value& record);
    void removeActiveQuest(int id);

    rt::Value data_;
};

} // namespace hollyfen
