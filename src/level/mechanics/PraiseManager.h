#pragma once

#include "level/LevelState.h"

namespace hollyfen {

// The words of praise. Each value is also the name of the texture that shows the word.
struct PraiseWordType {
    static constexpr const char* FABULOUS = "fabulous";
    static constexpr const char* FANTASTIC = "fantastic";
    static constexpr const char* BRILLIANT = "brilliant";
    static constexpr const char* MARVELOUS = "marvelous";
    static constexpr const char* EXCELLENT = "excellent";
    static constexpr const char* PERFECT = "perfect";
};

// Shows a word of praise over the field after a strong effect or a long cascade. While a word is visible, further words are
// ignored.
class PraiseManager : public LevelPart {
public:
    static PraiseManager& getInstance() { return levelPart<PraiseManager>(); }
    void praiseUpline(int cascadeStep); // praises the player at some steps of a long cascade
    void praiseSuperElement(int kind);  // `kind`: subtype of the super vegetable that has exploded

private:
    void displayPraiseWord(const char* word);

    rt::OwnerRef wordAnimation_;
};

} // namespace hollyfen
