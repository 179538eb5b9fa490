#pragma once

#include "level/LevelState.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

// Holiday snow over the whole screen, wave after wave until it leaves. Made by makePart.
class SnowAnimation : public LevelPart {
public:
    static constexpr int TIME_TO_CREATE = 10, TIME_TO_HIDE = 21; // seconds from wave to wave, and of a flake's fall

    explicit SnowAnimation(int flakesPerWave = 50);
    void destruct() { leave(); }
    void upLayer(); // one place up among the screen's layers
    const rt::Sprite& layer() const { return *layer_; }

protected:
    void onLeave() override { layer_->dispose(); }

private:
    void wave();
    void fall(rt::Picture& flake);

    const int flakesPerWave_;
    rt::SpritePtr layer_;
    rt::TexturePtr picture_;
    std::vector<rt::Picture*> fallen_; // hidden in the layer until they fall again
};

} // namespace hollyfen
