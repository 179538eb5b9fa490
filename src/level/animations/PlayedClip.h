#pragma once

#include "runtime/anim/FrameClip.h"
#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

// Creates a clip above everything else in the layer, centred on a point, and plays it once. The clip disposes itself at the end.
std::shared_ptr<rt::FrameClip> playClip(rt::Sprite& layer, const std::vector<rt::TexturePtr>& frames, double framesPerSecond,
                                        rt::Point centre, rt::Clock& clock = rt::clock());

// Creates a picture that is centred on a point. The picture also rotates and scales around this point.
rt::PicturePtr centredPicture(rt::TexturePtr texture, rt::Point centre, double scale = 1);

} // namespace hollyfen
