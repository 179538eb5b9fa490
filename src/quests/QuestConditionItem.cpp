#include "quests/QuestConditionItem.h"

#include "quests/QuestEvent.h"

#include <algorithm>
#include <limits>
#include <sstream>

namespace hollyfen {
namespace {

constexpr std::string_view mark = ".1";

std::vector<std::string> entriesOf(const std::string& list) {
    std::vector<std::string> entries;
    std::istringstream stream(list);
    for (std::string entry; std::getline(stream, entry, ',');) entries.push_back(entry);
    return entries;
}

} // namespace

std::shared_ptr<QuestConditionItem> QuestConditionItem::factory(const rt::Value& record) {
    if (!record.isRecord()) return nullptr;
    const auto condition = std::make_shared<QuestConditionItem>();
    condition->setData(record);
    return condition;
}

int QuestConditionItem::tracked(int trackType, int have, int value) {
    if (trackType != ACCUMULATIVE) return value;
    using Limits = std::numeric_limits<int>;
    return int(std::clamp<std::int64_t>(std::int64_t(have) + value, Limits::min(), Limits::max()));
}

void QuestConditionItem::setData(const rt::Value& record) {
    id = record["id"].integer();
    item_id = record["item_id"].integer(item_id);
    need = record["need"].integer(need);
    track_type = record["track_type"].integer(track_type);
    type = record["type"].text(type);
    description = record["description"].text(description);
    if (record.has("levels_required")) levels_required = entriesOf(record["levels_required"].text());
    setHave(record["have"].integer(have_)); // must be last, because the listeners of CHANGE read the other members
}

void QuestConditionItem::setHave(int have) {
    if (std::exchange(have_, have) != have) dispatch(CHANGE);
}

bool QuestConditionItem::ready() const { return type == QuestEvent::LEVEL_IS ? have_ == need : have_ >= need; }

bool QuestConditionItem::markLevel(int level) {
    const auto open = std::ranges::find_if(levels_required, [level](const std::string& entry) {
        return !entry.ends_with(mark) && rt::Value(entry).integer(-1) == level;
    });
    if (open == levels_required.end()) return false;
    *open += mark;
    return true;
}

void QuestConditionItem::destroy() {
    need = have_ = track_type = -1;
    levels_required.clear();
    type.clear();
    description.clear();
}

} // namespace hollyfen
