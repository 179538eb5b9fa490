#include "quests/QuestConditionItem.h"

#include "quests/QuestEvent.h"

#include <algorithm>
#include <limits>
#include <sstream>

namespace hollyfen {
namespace {

constexpr std::string_view alreadyCountedMark = ".1";

std::vector<std::string> splitAtCommas(const std::string& list) {
    std::vector<std::string> entries;
    std::istringstream stream(list);
    for (std::string entry; std::getline(stream, entry, ',');) entries.push_back(entry);
    return entries;
}

} // namespace

std::shared_ptr<QuestConditionItem> QuestConditionItem::create(const rt::Value& record) {
    if (!record.isRecord()) return nullptr;
    const auto condition = std::make_shared<QuestConditionItem>();
    condition->setData(record);
    return condition;
}

int QuestConditionItem::newProgress(int trackType, int previousProgress, int value) {
    if (trackType != ACCUMULATIVE) return value;
    using Limits = std::numeric_limits<int>;
    const std::int64_t sum = std::int64_t(previousProgress) + value;
    return int(std::clamp<std::int64_t>(sum, Limits::min(), Limits::max()));
}

// Reads a condition of a quest from its stored data, for example "collect 30 butterflies". If a value is missing in `record`, the
// member keeps its old value. Only `id` becomes 0.
void QuestConditionItem::setData(const rt::Value& record) {
    id = record["id"].integer();
    item_id = record["item_id"].integer(item_id);
    requiredProgress = record["need"].integer(requiredProgress); // for example 30 butterflies
    track_type = record["track_type"].integer(track_type); // whether new progress is added to the old progress or replaces it
    type = record["type"].text(type);                      // what the condition counts
    descriptionKey = record["description"].text(descriptionKey);
    if (record.has("levels_required")) levels_required = splitAtCommas(record["levels_required"].text());

    // The progress must be last. setProgress() notifies listeners, and they read the other members.
    setProgress(record["have"].integer(progress_));
}

void QuestConditionItem::setProgress(int progress) {
    if (progress == progress_) return;
    progress_ = progress;
    dispatch(CHANGE);
}

bool QuestConditionItem::isMet() const {
    return type == QuestEvent::LEVEL_IS ? progress_ == requiredProgress : progress_ >= requiredProgress;
}

bool QuestConditionItem::markLevelAsWon(int level) {
    const auto uncountedEntry = std::ranges::find_if(levels_required, [level](const std::string& entry) {
        return !entry.ends_with(alreadyCountedMark) && rt::Value(entry).integer(-1) == level;
    });
    if (uncountedEntry == levels_required.end()) return false;
    *uncountedEntry += alreadyCountedMark;
    return true;
}

void QuestConditionItem::destroy() {
    requiredProgress = progress_ = track_type = -1;
    levels_required.clear();
    type.clear();
    descriptionKey.clear();
}

} // namespace hollyfen
