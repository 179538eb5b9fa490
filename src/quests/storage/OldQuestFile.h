#pragma once

#include "runtime/data/Value.h"

#include <string_view>

namespace hollyfen {

// Reads the file in which earlier versions of the game stored the player's quests. The file contains, in this order:
//
//     filler bytes
//     the version of the file format as a string of digits, and a flag (both are missing in the oldest files)
//     the number of passed quests and their ids
//     filler bytes
//     the number of active quests and their records in AMF3
class OldQuestFile {
public:
    // Returns the quests in the format of QuestLists. If the file is damaged, returns all quests before the damaged part.
    static rt::Value read(std::string_view file);
};

} // namespace hollyfen
