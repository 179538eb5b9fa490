#include "level/animations/powers/SuperTransformAnimation.h"

#include "assets/Root3dAsset.h"
#include "level/BubbleMain.h"
#include "level/LevelPictures.h"
#include "level/animations/PlayedClip.h"
#include "level/balls/BaseBall.h"

#include <algorithm>
#include <numbers>

namespace hollyfen {

namespace {

constexpr LevelPictures pictures(Root3dAsset::ATLAS_SUPER_EFFECTS);

constexpr double frameRate = 20;
constexpr double flashWidth = 6 * BaseBall::SIZE;

// Moves the flash behind the piece, and also behind the object that is drawn directly before the piece.
void moveFlashBehindPiece(rt::DisplayObject& flash, const BaseBall& piece) {
    rt::Sprite& layer = *piece.parent();
    layer.setIndexOf(flash, std::max(0, layer.indexOf(piece) - 1));
}

} // namespace

// `parts`: the pieces of the match that creates the super vegetable. The flash lies along this match.
void SuperTransformAnimation::transformToSuper(BaseBall& piece, const std::vector<BallPtr>& parts) {
    const std::vector<rt::TexturePtr>& frames = pictures.frames("merger/merge");
    if (parts.size() < 2 || !piece.parent() || frames.empty()) return;
    rt::Sprite& layer = *piece.parent();
    const rt::Point centre = piece.convertPoint({BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0}, layer);
    const auto flash = playClip(layer, frames, frameRate, centre, BubbleMain::levelClock());
    flash->setScale(flashWidth / frames.front()->width());
    const bool isMatchVertical = parts[0]->pos()->x == parts[1]->pos()->x;
    if (isMatchVertical) flash->setRotation(std::numbers::pi / 2);
    moveFlashBehindPiece(*flash, piece);
}

} // namespace hollyfen
