#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Shows a word of praise, such as "excellent", and then disposes itself. `word` is the name of the texture that shows the word.
class PraiseWordAnimation : public rt::Sprite {
public:
    static constexpr int STARS_SPLASHES = 4, STARS_SHOW_TIME = 300; // number of star bursts; their total duration in milliseconds

    explicit PraiseWordAnimation(std::string word) { setName(std::move(word)); }
    void start();

protected:
    void onCreated() override;

private:
    void showGlow();
    void splashStars();

    rt::PicturePtr word_, glow_;
    rt::SpritePtr stars_;
    int splashesLeft_ = STARS_SPLASHES;
};

} // namespace hollyfen
