#pragma once

#include "runtime/data/Event.h"

#include <memory>
#include <string>
#include <vector>

namespace hollyfen {

// A condition for starting or completing a quest. It is met when the player's progress reaches `requiredProgress`.
class QuestConditionItem : public rt::EventDispatcher {
public:
    static constexpr const char* CHANGE = "change"; // event: the progress has changed
    // Values of `track_type`. ACCUMULATIVE: each reported value is added to the progress. INSTANTANEOUS: each reported value
    // replaces the progress.
    static constexpr int ACCUMULATIVE = 0, INSTANTANEOUS = 1;

    // Creates a condition from its stored data. Returns null if this data is not a record.
    static std::shared_ptr<QuestConditionItem> create(const rt::Value& record);
    // Returns the progress after `value` was reported.
    static int newProgress(int trackType, int previousProgress, int value);

    int id = -1, item_id = -1, requiredProgress = -1, track_type = -1;
    std::string type;           // the event or value that the condition counts; one of the constants in QuestEvent
    std::string descriptionKey; // key of the text that describes the condition; empty: use the default text for `type`
    // Numbers of the levels on which the condition counts wins or stars. The suffix ".1" marks a level whose win was already
    // counted, for example "30.1".
    std::vector<std::string> levels_required;

    // Reads the condition from its stored data. If a value is missing in the record, the member keeps its old value, except for
    // `id`, which becomes 0.
    void setData(const rt::Value& record);
    int progress() const { return progress_; }
    void setProgress(int progress);
    void updateProgress(int value) { setProgress(newProgress(track_type, progress_, value)); }
    bool isMet() const;
    bool countsEvent(std::string_view key, int itemId) const { return type == key && item_id == itemId; }
    // Marks the next uncounted entry of a level in `levels_required` as counted. Returns false if there is none.
    bool markLevelAsWon(int level);
    void destroy();

private:
    int progress_ = -1;
};

} // namespace hollyfen
