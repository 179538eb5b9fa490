#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// A player's quests as they are saved and uploaded: {"activeQuests": [records], "passedQuests": [ids]}. It works in place on the
// record that it is given, out of which it first takes whatever cannot be read.
class QuestLists {
public:
    explicit QuestLists(rt::Value data = {});

    const rt::Value& data() const { return data_; }
    rt::Value active() const { return data_["activeQuests"]; }
    rt::Value passed() const { return data_["passedQuests"]; }
    rt::Value recordOf(int id) const; // among the active ones, or absent
    bool isPassed(int id) const { return passed().indexOf(id) >= 0; }

    void pass(int id);
    // Nothing is lost by it: of each quest the further state stays, and of equal states the higher count of each condition.
    void merge(const QuestLists& other);

private:
    rt::Value data_;
};

} // namespace hollyfen
