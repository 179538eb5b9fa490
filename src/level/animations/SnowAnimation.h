#pragma once

#include "level/LevelState.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

// Lets snow fall over the whole screen until leave() is called. Create it with makePart(). No level shows this snow at present.
class SnowAnimation : public LevelPart {
public:
    // TIME_TO_CREATE: seconds between two waves of flakes. TIME_TO_HIDE: seconds that a flake needs to fall.
    static constexpr int TIME_TO_CREATE = 10, TIME_TO_HIDE = 21;

    explicit SnowAnimation(int flakesPerWave = 50);
    void destruct() { leave(); }
    void upLayer(); // moves the snow above the next higher layer of the screen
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
