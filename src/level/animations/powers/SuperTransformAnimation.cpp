#include "level/animations/powers/SuperTransformAnimation.h"

#include "assets/Root3dAsset.h"
#include "level/AtlasTextures.h"
#include "level/BubbleMain.h"
#include "level/animations/PlayedClip.h"
#include "level/balls/BaseBall.h"

#include <algorithm>
#include <numbers>

namespace hollyfen {

namespace {

constexpr AtlasTextures pictures(Root3dAsset::ATLAS_SUPER_EFFECTS);

constexpr double frameRate = 20;
constexpr double flashWidth = 6 * BaseBall::SIZE;

// Moves the flash behind the piece, and also behind the object that is drawn directly before the piece.
void moveFlashBehindPiece(rt::DisplayObject& flash, const BaseBall& piece) {
    rt::Sprite& layer = *piece.parent();
    layer.setIndexOf(flash, std::max(0, layer.indexOf(piece) - 1));
}

} // namespace

// Called when a match turns `piece` into a super vegetable. Shows a flash behind the piece, along the line of the match. `parts`:
// the other pieces of the match.
void SuperTransformAnimation::transformToSuper(BaseBall& piece, const std::vector<BallPtr>& parts) {
    // Two other pieces are needed to find out the direction of the line.
    const std::vector<rt::TexturePtr>& frames = pictures.frames("merger/merge");
    if (parts.size() < 2 || !piece.parent() || frames.empty()) return;

    // Play the flash in the middle of the piece. At the end, the flash removes itself.
    rt::Sprite& layer = *piece.parent();
    const rt::Point centre = piece.localToOther({BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0}, layer);
    const auto flash = playClip(layer, frames, frameRate, centre, BubbleMain::levelClock());
    flash->setScale(flashWidth / frames.front()->width());

    // The flash is horizontal. Rotate it if the line is vertical.
    const bool isMatchVertical = parts[0]->pos()->x == parts[1]->pos()->x;
    if (isMatchVertical) flash->setRotation(std::numbers::pi / 2);

    // playClip() has drawn the flash in front of all pieces. Move it behind this piece, so that the player still sees the piece.
    moveFlashBehindPiece(*flash, piece);
}

} // namespace hollyfen
