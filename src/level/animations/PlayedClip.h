#pragma once

#include "runtime/anim/FrameClip.h"
#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

// Plays the frames once, centred on a point and in front of everything else in the layer. At the end, the returned clip disposes
// itself.
std::shared_ptr<rt::FrameClip> playClip(rt::Sprite& layer, const std::vector<rt::TexturePtr>& frames, double framesPerSecond,
                                        rt::Point centre, rt::Clock& clock = rt::clock());

// Creates a picture that is centred on a point. The picture also rotates and scales around this point.
rt::PicturePtr makeCentredPicture(rt::TexturePtr texture, rt::Point centre, double scale = 1);

} // namespace hollyfen
