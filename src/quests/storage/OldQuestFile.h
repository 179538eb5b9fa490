#pragma once

#include "runtime/data/Value.h"

#include <string_view>

namespace hollyfen {

// Where earlier versions kept the quests of a network:
//
//     filler, [version as a text of digits, flag,] count and ids of the passed quests, filler, count and records of the active
class OldQuestFile {
public:
    static rt::Value read(std::string_view file); // for QuestLists; of a damaged file, all that comes before the damage
};

} // namespace hollyfen
