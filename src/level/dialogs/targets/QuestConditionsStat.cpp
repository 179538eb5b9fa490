#include "level/dialogs/targets/QuestConditionsStat.h"

#include <algorithm>

namespace hollyfen {

std::vector<QuestConditionsData> QuestConditionsStat::getConditionsDataList(const rt::Value& level, const rt::Value& collected) {
    std::vector<QuestConditionsData> list;
    const rt::Value targets = level["questRequirements"];
    for (const auto& [key, count] : targets.members()) {
        QuestConditionsData data{RequiredItemVO(key, count.integer())};
        if (!data.item.iconName()) continue;
        for (const rt::Value& entry : collected.items())
            if (entry["id"].text() == key) data.questCurrentValue = entry["count"].integer();
        list.push_back(std::move(data));
    }
    std::ranges::stable_sort(list, {}, [](const QuestConditionsData& data) { return data.item.primeType; });
    return list;
}

} // namespace hollyfen
