#pragma once

#include "runtime/data/Event.h"

#include <memory>
#include <string>
#include <vector>

namespace hollyfen {

// A condition for the start or the completion of a quest. It dispatches CHANGE whenever `have` changes.
class QuestConditionItem : public rt::Dispatcher {
public:
    static constexpr const char* CHANGE = "change";
    // ACCUMULATIVE: each tracked value is added to `have`. INSTANTANEOUS: each tracked value replaces `have`.
    static constexpr int ACCUMULATIVE = 0, INSTANTANEOUS = 1;

    static std::shared_ptr<QuestConditionItem> factory(const rt::Value& record); // null: `record` is not a record
    static int tracked(int trackType, int have, int value);                      // returns the new value of `have`

    int id = -1, item_id = -1, need = -1, track_type = -1;
    std::string type;                         // a key of QuestEvent
    std::string description;                  // key of the displayed text; empty: use the default text of the type
    std::vector<std::string> levels_required; // level numbers; "30" becomes "30.1" when level 30 has been counted

    void setData(const rt::Value& record); // members that are missing in the record keep their values, except for `id`
    int have() const { return have_; }
    void setHave(int have);
    void track(int value) { setHave(tracked(track_type, have_, value)); }
    bool ready() const;
    bool counts(std::string_view key, int itemId) const { return type == key && item_id == itemId; }
    bool markLevel(int level); // returns false if the level is not listed or was already counted
    void destroy();

private:
    int have_ = -1;
};

} // namespace hollyfen
