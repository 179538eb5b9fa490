#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// A praising word that flares up with a glow and stars. It disposes itself when it has faded. Its display name is the word.
class PraiseWordAnimation : public rt::Sprite {
public:
    static constexpr int STARS_SPLASHES = 4, STARS_SHOW_TIME = 300; // milliseconds

    explicit PraiseWordAnimation(std::string word) { setName(std::move(word)); }
    void start();

protected:
    void created() override;

private:
    void glow();
    void splashStars();

    rt::PicturePtr word_, glow_;
    rt::SpritePtr stars_;
    int splashesLeft_ = STARS_SPLASHES;
};

} // namespace hollyfen
