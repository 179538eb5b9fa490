#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/gpu/Texture.h"

namespace hollyfen {

// A panel background of any size, composed of nine pictures: four corners, four edges and the middle.
class NineSliceMaker : public rt::Sprite {
public:
    static constexpr int PIECE_SIZE = 64; // width and height of each corner picture
    static constexpr int PIECES_AMOUNT = 9;

    // `atlas` must contain the pictures `prefix` + "1" to `prefix` + "9", row by row from the upper left corner.
    static std::shared_ptr<NineSliceMaker> makeSpriteFromAtlas(const rt::Atlas& atlas, int width, int height,
                                                               const std::string& prefix = "p");
    void destruct() { dispose(); }
};

} // namespace hollyfen
