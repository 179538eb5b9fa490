#pragma once

#include "level/LevelState.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

// Lets snow fall over the whole screen until leave() is called. Create a SnowAnimation with makePart(). At present, no level uses
// this class.
class SnowAnimation : public LevelPart {
public:
    // TIME_TO_CREATE: seconds between two waves of flakes. TIME_TO_HIDE: seconds that a flake needs to fall.
    static constexpr int TIME_TO_CREATE = 10, TIME_TO_HIDE = 21;

    explicit SnowAnimation(int flakesPerWave = 50);
    void destruct() { leave(); }
    void upLayer(); // moves the snow one layer closer to the front of the screen
    const rt::Sprite& layer() const { return *layer_; }

protected:
    void onLeave() override { layer_->dispose(); }

private:
    void wave();
    void fall(rt::Picture& flake);

    const int flakesPerWave_;
    rt::SpritePtr layer_;
    rt::TexturePtr picture_;
    std::vector<rt::Picture*> fallen_; // flakes that have fallen and are now hidden; the next wave uses them again
};

} // namespace hollyfen
