#include "level/dialogs/targets/QuestConditionsStat.h"

#include <algorithm>

namespace hollyfen {

// Returns the targets of a level for a dialog, for example "collect 9 tomatoes". `level` is the level's record. `collected` says
// how many items the player has already collected, and is empty before the level starts.
std::vector<QuestConditionsData> QuestConditionsStat::getConditionsDataList(const rt::Value& level, const rt::Value& collected) {
    std::vector<QuestConditionsData> list;
    const rt::Value targets = level["questRequirements"];
    for (const auto& [key, count] : targets.members()) {
        // Skip targets without a picture, because the dialog could not show them.
        QuestConditionsData data{RequiredItemVO(key, count.integer())};
        if (!data.item.iconName()) continue;

        // Add how many of these items the player has collected.
        for (const rt::Value& entry : collected.items())
            if (entry["id"].text() == key) data.questCurrentValue = entry["count"].integer();
        list.push_back(std::move(data));
    }

    // Sort the targets as in the level. `primeType` is the code of the piece that the player must collect. It is 0 for obstacles
    // such as glass, so these come first.
    std::ranges::stable_sort(list, {}, [](const QuestConditionsData& data) { return data.item.primeType; });
    return list;
}

} // namespace hollyfen
