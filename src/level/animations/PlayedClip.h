#pragma once

#include "runtime/anim/FrameClip.h"
#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

// A clip that lies with its middle on a point of the layer, over everything there, plays once and frees itself.
std::shared_ptr<rt::FrameClip> playClip(rt::Sprite& layer, const std::vector<rt::TexturePtr>& frames, double framesPerSecond,
                                        rt::Point centre, rt::Clock& clock = rt::clock());

// A picture that turns and grows about its middle, which lies on the point.
rt::PicturePtr centredPicture(rt::TexturePtr texture, rt::Point centre, double scale = 1);

} // namespace hollyfen
