#pragma once

#include "level/LevelState.h"

namespace hollyfen {

// Each is also the name of its picture.
struct PraiseWordType {
    static constexpr const char* FABULOUS = "fabulous";
    static constexpr const char* FANTASTIC = "fantastic";
    static constexpr const char* BRILLIANT = "brilliant";
    static constexpr const char* MARVELOUS = "marvelous";
    static constexpr const char* EXCELLENT = "excellent";
    static constexpr const char* PERFECT = "perfect";
};

// A big word over the field for a great power or a long cascade. One at a time: what is asked for meanwhile is dropped.
class PraiseManager : public LevelPart {
public:
    static PraiseManager& getInstance() { return ofLevel<PraiseManager>(); }
    void praiseUpline(int cascadeStep);
    void praiseSuperElement(int kind);

private:
    void displayPraiseWord(const char* word);

    rt::OwnerRef showing_;
};

} // namespace hollyfen
