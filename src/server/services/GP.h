#pragma once

namespace hollyfen {

// The events that the game services count. Not built yet.
class GP {
public:
    static constexpr const char* AUBERGINE_QUEST = "aubergines";
    static constexpr const char* VEGETABLES_QUEST = "vegetables";
    static constexpr const char* SUPERBOMB_QUEST = "super_pieces";
    static constexpr const char* LBOMB_QUEST = "bombs";
    static constexpr const char* TBOMB_QUEST = LBOMB_QUEST; // both count as one
    static constexpr const char* WIN_BOSS_QUEST = "bosses";
    static void incrementQuestData(const char*, int) {}
};

} // namespace hollyfen
