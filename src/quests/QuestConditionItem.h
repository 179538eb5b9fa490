#pragma once

#include "runtime/data/Event.h"

#include <memory>
#include <string>
#include <vector>

namespace hollyfen {

// One thing that a quest waits for, to start or to be done. It tells every change of `have`.
class QuestConditionItem : public rt::Dispatcher {
public:
    static constexpr const char* CHANGE = "change";
    static constexpr int ACCUMULATIVE = 0, INSTANTANEOUS = 1; // a tracked value is added, or takes the place of the last

    static std::shared_ptr<QuestConditionItem> factory(const rt::Value& record); // none for no record
    static int tracked(int trackType, int have, int value);                      // what `have` becomes

    int id = -1, item_id = -1, need = -1, track_type = -1;
    std::string type;                         // a key of QuestEvent
    std::string description;                  // the key of its text, where that of its type will not do
    std::vector<std::string> levels_required; // "30", and "30.1" once it has been counted

    void setData(const rt::Value& record); // what the record lacks stays
    int have() const { return have_; }
    void setHave(int have);
    void track(int value) { setHave(tracked(track_type, have_, value)); }
    bool ready() const;
    bool counts(std::string_view key, int itemId) const { return type == key && item_id == itemId; }
    bool markLevel(int level); // false: it is not listed, or has been counted
    void destroy();

private:
    int have_ = -1;
};

} // namespace hollyfen
