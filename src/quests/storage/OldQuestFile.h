#pragma once

#include "runtime/data/Value.h"

#include <string_view>

namespace hollyfen {

// Reads the file in which earlier versions stored the quests for one social network. The file contains, in this order:
//
//     filler bytes
//     the version as a string of digits, and a flag (both are missing in the oldest files)
//     the number of passed quests and their ids
//     filler bytes
//     the number of active quests and their records in AMF3
class OldQuestFile {
public:
    // Returns data for QuestLists. If the file is damaged, the result contains everything before the damage.
    static rt::Value read(std::string_view file);
};

} // namespace hollyfen
