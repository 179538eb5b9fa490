#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/gpu/Texture.h"

namespace hollyfen {

// A panel background of any size, composed of nine pictures: four corners, four edges and the middle.
class NineSliceMaker : public rt::Sprite {
public:
    static constexpr int PIECE_SIZE = 64; // width and height of each corner picture
    static constexpr int PIECES_AMOUNT = 9;

    // The atlas must contain the nine pictures. Their names are `prefix` and a number: 1 to 3 for the upper row, 4 to 6 for the
    // middle row and 7 to 9 for the lower row.
    static std::shared_ptr<NineSliceMaker> makeSpriteFromAtlas(const rt::Atlas& atlas, int width, int height,
                                                               const std::string& prefix = "p");
    void destruct() { dispose(); }
};

} // namespace hollyfen
