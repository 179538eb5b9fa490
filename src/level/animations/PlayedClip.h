#pragma once

#include "runtime/anim/FrameClip.h"
#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

// Plays a clip once above everything else in the layer, centred on a point. The clip disposes itself.
std::shared_ptr<rt::FrameClip> playClip(rt::Sprite& layer, const std::vector<rt::TexturePtr>& frames, double framesPerSecond,
                                        rt::Point centre, rt::Clock& clock = rt::clock());

// Creates a picture that is centred on a point. Its rotation and scale use this point as the centre.
rt::PicturePtr centredPicture(rt::TexturePtr texture, rt::Point centre, double scale = 1);

} // namespace hollyfen
