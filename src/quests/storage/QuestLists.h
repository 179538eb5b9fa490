#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// The player's quests in the format of the save and the server: {"activeQuests": [records], "passedQuests": [ids]}. The
// constructor does not make a copy of `data`. It removes invalid entries from `data`, and later changes of this object also
// change `data`.
class QuestLists {
public:
    explicit QuestLists(rt::Value data = {});

    const rt::Value& data() const { return data_; }
    rt::Value active() const { return data_["activeQuests"]; }
    rt::Value passed() const { return data_["passedQuests"]; }
    rt::Value recordOf(int id) const; // returns the quest's record, or an absent value if the quest is not active
    bool isPassed(int id) const { return passed().indexOf(id) >= 0; }

    void pass(int id); // removes the quest from the active quests, and adds its id to the passed quests
    // Adds the quests of `other` without losing progress. If a quest exists in both objects, the more advanced state is kept. If
    // both states are equal, the higher progress of each condition is kept.
    void merge(const QuestLists& other);

private:
    rt::Value data_;
};

} // namespace hollyfen
