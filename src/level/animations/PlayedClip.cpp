#include "level/animations/PlayedClip.h"

namespace hollyfen {

namespace {

void centrePictureAt(rt::Picture& picture, rt::Point at) {
    const rt::Point middle = picture.localBounds().centre();
    picture.setPivot(middle.x, middle.y);
    picture.setPosition(at.x, at.y);
    picture.setTouchable(false);
}

} // namespace

// Plays a short animation once, for example an explosion. `layer`: where it is drawn, in front of everything else there.
// `frames`: its pictures. `at`: its centre. `clock`: the clock on which it runs.
std::shared_ptr<rt::FrameClip> playClip(rt::Sprite& layer, const std::vector<rt::TexturePtr>& frames, double framesPerSecond,
                                        rt::Point at, rt::Clock& clock) {
    const auto clip = layer.add(rt::make<rt::FrameClip>(frames, framesPerSecond));
    centrePictureAt(*clip, at);

    // Play the pictures once, and then remove the clip from the layer.
    clip->setLoop(false);
    clip->on(rt::FrameClip::COMPLETE, clip.get(), [clip = clip.get()] { clip->dispose(); });
    clock.add(*clip); // starts the clip
    return clip;
}

rt::PicturePtr makeCentredPicture(rt::TexturePtr texture, rt::Point at, double scale) {
    auto picture = rt::make<rt::Picture>(std::move(texture));
    centrePictureAt(*picture, at);
    picture->setScale(scale);
    return picture;
}

} // namespace hollyfen
