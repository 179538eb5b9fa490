#pragma once

#include "level/animations/ExplodeAnimation.h"
#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

// The power of the super watermelon. In the phase PULL_IN, a whirl pulls in the surrounding pieces. In the phase EXPLODE, a blast
// throws them out. Each explosion plays two of these animations at the same time: one for the watermelon's own cell, and one for
// the cells around it.
class SuperWaterwelonAnimation : public ExplodeAnimation {
public:
    static constexpr const char* PULL_IN = "absorb";
    static constexpr const char* EXPLODE = "explode";
    static constexpr BlastRange BLAST_COEF = BlastRange::Far; // how far the blast throws the surrounding pieces
    using ExplodeAnimation::ExplodeAnimation;
    void start(std::string_view phase);

private:
    struct PulledPiece {
        BallPtr piece;
        rt::SpritePtr invisibleGuide; // an invisible child of the whirl; the piece follows this object
    };
    void pullInPieces();
    void explode();
    void sendWave(rt::Point centre);
    void showBlast(rt::Point centre);
    void throwSplinter(rt::Point centre, int number);
    void startWhirl();
    void shrinkWhirl();
    void stopPullingPieces();
    void pull(const BallPtr& piece);
    rt::SpritePtr addInvisibleGuide(rt::Point start);
    void placePulledPieces(); // called in every game step

    rt::SpritePtr whirl_;
    std::vector<PulledPiece> pulledPieces_;
};

} // namespace hollyfen
