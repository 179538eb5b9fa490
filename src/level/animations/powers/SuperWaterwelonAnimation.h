#pragma once

#include "level/animations/ExplodeAnimation.h"
#include "runtime/display/Sprite.h"

#include <deque>

namespace hollyfen {

// A whirl that pulls the 5 by 5 square in, then, in a second animation, a blast that throws it out.
class SuperWaterwelonAnimation : public ExplodeAnimation {
public:
    static constexpr const char* ABSORB = "absorb";
    static constexpr const char* EXPLODE = "explode";
    static constexpr const char* BLAST_COEF = "watermelon";
    using ExplodeAnimation::ExplodeAnimation;
    void start(std::string_view phase);

private:
    struct Pulled {
        BallPtr piece;
        rt::Point at; // in the whirl, which turns and shrinks
    };
    void absorb();
    void explode();
    void sendWave(rt::Point centre);
    void burst(rt::Point centre);
    void turnWhirl();
    void pull(const BallPtr& piece);
    void placePulled(); // every frame

    rt::SpritePtr whirl_;
    std::deque<Pulled> pulled_; // tweens hold on to its points
};

} // namespace hollyfen
