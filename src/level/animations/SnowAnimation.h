#pragma once

#include "level/LevelState.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

// Lets snow fall over the whole screen until shutDown() is called. Create a SnowAnimation with makeLevelPart(). At present,
// no level uses this class.
class SnowAnimation : public LevelPart {
public:
    // TIME_TO_CREATE: seconds between two waves of flakes. TIME_TO_HIDE: seconds that a flake needs to fall.
    static constexpr int TIME_TO_CREATE = 10, TIME_TO_HIDE = 21;

    explicit SnowAnimation(int flakesPerWave = 50);
    void destruct() { shutDown(); }
    void upLayer(); // moves the snow one layer closer to the front of the screen
    const rt::Sprite& layer() const { return *layer_; }

protected:
    void onShutDown() override { layer_->dispose(); }

private:
    void dropFlakes();
    void dropFlake(rt::Picture& flake);

    const int flakesPerWave_;
    rt::SpritePtr layer_;
    rt::TexturePtr flakeTexture_;
    std::vector<rt::Picture*> fallenFlakes_; // hidden until the next wave uses them again
};

} // namespace hollyfen
