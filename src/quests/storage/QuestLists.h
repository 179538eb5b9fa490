#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// The player's quests in the format of the save and the server: {"activeQuests": [records], "passedQuests": [ids]}. The
// constructor does not copy `data`: it removes unreadable entries from the original, and later changes also change the original.
class QuestLists {
public:
    explicit QuestLists(rt::Value data = {});

    const rt::Value& data() const { return data_; }
    rt::Value active() const { return data_["activeQuests"]; }
    rt::Value passed() const { return data_["passedQuests"]; }
    rt::Value recordOf(int id) const; // record of an active quest; absent: the quest is not active
    bool isPassed(int id) const { return passed().indexOf(id) >= 0; }

    void pass(int id);
    // Merges both lists without losing progress. Each quest keeps its more advanced state. If both states are equal, each
    // condition keeps the higher count.
    void merge(const QuestLists& other);

private:
    rt::Value data_;
};

} // namespace hollyfen
