#include "level/mechanics/relief/EasementData.h"

#include "base/log/Log.h"
#include "runtime/data/Json.h"

#include <algorithm>

namespace hollyfen {

// Reads the settings for easements. An easement makes a level easier for the player: when few moves are left, some types of
// pieces fall more often.
void EasementData::parse(const rt::Value& data) {
    if (!data.isRecord()) return Log::e("data = null!", rt::json::write(data));
    Log::w("GenerationElemnt", rt::json::write(data));

    // "is_relief" is true if the player already has an easement.
    if (data.has("is_relief")) isAlreadyActive = data["is_relief"].boolean();

    // "settings" contains the conditions for getting an easement. For example, {id: USED_BOOSTERS, value: 3} means that the
    // player must have used three boosters.
    if (const rt::Value settings = data["settings"]; settings.exists()) {
        conditions.clear();
        for (const rt::Value& condition : settings.items())
            conditions.push_back({condition["id"].integer(), condition["value"].integer()});
    }

    // "borders" contains two scores, for example 100 and 200. They decide how many types of pieces fall more often: one type up
    // to a score of 100, two types up to 200, and three types above.
    if (const rt::Value list = data["borders"]; list.exists()) {
        borders.clear();
        for (const rt::Value& entry : list.items()) {
            const int score = entry.integer(-1); // -1 if the entry is not a number
            if (score >= 0) borders.push_back(score);
        }
        isEnabled = borders.size() >= 2; // without two scores, there are no easements
        if (!isEnabled) Log::e("[EasementData] parse :: disabled, because \"borders\" has fewer than two scores");
    }
}

void EasementData::clean() {
    isAlreadyActive = isEnabled = false;
    conditions.clear();
    borders.clear();
}

bool EasementData::findCondition(int id) { return std::ranges::count(conditions, id, &Condition::id) > 0; }

int EasementData::findValue(int id) {
    const auto condition = std::ranges::find(conditions, id, &Condition::id);
    return condition == conditions.end() ? -1 : condition->value;
}

} // namespace hollyfen
