#pragma once

#include "level/LevelState.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

// Holiday snow over the whole screen. New waves of flakes fall until leave() is called. Create it with makePart.
class SnowAnimation : public LevelPart {
public:
    static constexpr int TIME_TO_CREATE = 10, TIME_TO_HIDE = 21; // seconds between two waves; seconds that a flake falls

    explicit SnowAnimation(int flakesPerWave = 50);
    void destruct() { leave(); }
    void upLayer(); // moves the snow up by one among the screen's layers
    const rt::Sprite& layer() const { return *layer_; }

protected:
    void onLeave() override { layer_->dispose(); }

private:
    void wave();
    void fall(rt::Picture& flake);

    const int flakesPerWave_;
    rt::SpritePtr layer_;
    rt::TexturePtr picture_;
    std::vector<rt::Picture*> fallen_; // hidden flakes, reused by the next wave
};

} // namespace hollyfen
