#include "level/balls/BallImage.h"

#include "assets/Root3dAsset.h"
#include "base/log/Log.h"
#include "data/LevelCodes.h"
#include "level/AtlasTextures.h"
#include "level/balls/BallTextureName.h"
#include "level/balls/BaseBall.h"
#include "level/balls/creatures/BugBall.h"
#include "runtime/display/MinSizeSprite.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr AtlasTextures pictures(Root3dAsset::ATLAS_CRYSTALS_MAIN), bugPictures(Root3dAsset::ATLAS_BUG);

constexpr double sandWormTextureScale = 1.7 * 0.83333; // the sand worm's frames have a lower resolution than the other textures
constexpr double bugFrameRate = 18;

// The name of a piece's texture, if this name differs from `PieceInfo::name`.
struct PieceTextureName {
    int type;
    const char* name;
};
constexpr PieceTextureName pieceTextureNames[] = {
    {BallType::FLASK_GREEN, BallTextureName::FLASK_GREEN},
    {BallType::FLASK_RED, BallTextureName::FLASK_RED},
    {BallSubtype::WORM_TRANFORM_1, BallTextureName::WORM_1},
    {BallSubtype::WORM_TRANFORM_2, BallTextureName::WORM_2},
    {BallType::WORM, BallTextureName::WORM_3},
    {BallType::SAND_WORM_ATTACK, BallTextureName::SAND_WORM_ATTACK},
    {BallType::SAND_WORM_HOLE, BallTextureName::SAND_WORM_RETREAT},
};

// The idle animation of one type of piece. Pieces without a PieceAnimation have a still picture, except bugs, see makeIdleClip().
struct PieceAnimation {
    int type;
    const char* nameSuffix; // the names of the frames begin with the piece's texture name plus this text
    double frameRate;
    ClipPlayback playback;
};
constexpr PieceAnimation pieceAnimations[] = {
    {BallType::PEPPERBOX, "", 15, ClipPlayback::Loop},
    {BallType::FLASK_GREEN, "", 15, ClipPlayback::Loop},
    {BallType::FLASK_RED, "", 15, ClipPlayback::Loop},
    {BallSubtype::WORM_TRANFORM_2, "/worm_transform", 30, ClipPlayback::Once},
    {BallType::WORM, "/worm_transform", 30, ClipPlayback::Once},
    {BallType::SAND_WORM_ATTACK, "", 20, ClipPlayback::Once},
    {BallType::SAND_WORM_HOLE, "", 15, ClipPlayback::Once},
};

// Returns true if the piece looks like the plain piece of its type. For example, a tomato that is an L bomb looks like a plain
// tomato with a glow around it.
bool looksLikePlainPiece(int subtype) {
    const bool isPlain = subtype == BallSubtype::DEFAULT || subtype == BallSubtype::WORM_TRANFORM_1; // or a plain worm
    const bool isBomb = subtype == BallSubtype::L_BOMB || subtype == BallSubtype::T_BOMB;
    const bool isSuperVegetable = subtype == BallSubtype::SUPERBOMB ||
                                  (subtype >= BallSubtype::SUPERBOMB_PUMPKIN && subtype <= BallSubtype::SUPERBOMB_AUBERGINE);
    return isPlain || isBomb || isSuperVegetable;
}

std::string bugFramePrefix(int type, const char* state) { return fmt::format("type_{}/{}/", type, state); }

std::vector<rt::TexturePtr> framesOfUnfoldingWings(int type) {
    std::vector<rt::TexturePtr> frames = bugPictures.frames(bugFramePrefix(type, "transform"));
    if (frames.empty()) Log::e("[BallImage] the clip has no frames: bug", type);
    return frames;
}

std::shared_ptr<rt::FrameClip> makeClip(std::vector<rt::TexturePtr> frames, double frameRate, ClipPlayback playback) {
    auto clip = rt::make<rt::FrameClip>(std::move(frames), frameRate);
    clip->setLoop(playback == ClipPlayback::Loop);
    return clip;
}

// Returns the clip of a piece that is animated while it lies on the field, for example a flask; null: the piece has a still
// picture.
std::shared_ptr<rt::FrameClip> makeIdleClip(int type, int subtype) {
    const auto clip = std::ranges::find(pieceAnimations, type, &PieceAnimation::type);
    if (clip != std::end(pieceAnimations))
        return makeClip(pictures.frames(BallImage::getClassName(type) + clip->nameSuffix), clip->frameRate, clip->playback);
    if (subtype == BallSubtype::BUG_BALL)
        return makeClip(bugPictures.frames(bugFramePrefix(type, "idle")), bugFrameRate, ClipPlayback::Loop);
    return nullptr;
}

// Stops the image if it is a running animation.
void stopIfPlaying(const std::shared_ptr<rt::DisplayObject>& image) {
    const auto clip = std::dynamic_pointer_cast<rt::FrameClip>(image);
    if (!clip || !clip->playing()) return;
    clip->off(rt::FrameClip::COMPLETE);
    clip->pause();
    rt::clock().remove(*clip);
}

} // namespace

// Returns the name of the piece's texture.
std::string BallImage::getClassName(int type) {
    if (BallType::isBaseType(type)) return fmt::format("Crystal_{}_idle", type);
    const auto found = std::ranges::find(pieceTextureNames, type, &PieceTextureName::type);
    if (found != std::end(pieceTextureNames)) return found->name;
    const PieceInfo* const piece = PieceInfo::find(type);
    return piece ? piece->name : std::string();
}

BallImage::BallImage(int type, int subtype, std::string animation, BaseBall* piece)
    : animationType(std::move(animation)), subType(subtype), type_(type), piece_(piece) {}

// Called when the image of a piece is created, for example the picture of a tomato. Shows the "idle image": how the piece looks
// while it lies still.
void BallImage::onCreated() {
    // `mcCurrent_` is the image that the player sees now. This is the idle image, except for one kind of piece: a vegetable with
    // a bug on it shows another image while the bug flies. showBugClip() changes `mcCurrent_` then.
    idleImage_ = makeIdleImage();
    mcCurrent_ = idleImage_;

    // Show the idle image.
    if (idleImage_) {
        // If the game could not load the textures, the image has no size. But the game needs the piece's size, for example to
        // decide how far the player must swipe. So add an invisible placeholder of the normal size.
        if (idleImage_->localBounds().empty()) add(rt::make<rt::MinSizeSprite>(BaseBall::SIZE, BaseBall::SIZE));

        // Put the image in the middle of the cell.
        centreInCell(*idleImage_);
        add(idleImage_);
    } else {
        // There is no image for this kind of piece, so the player does not see it. Write everything about the piece to the log.
        const bool isAnimated = animationType != ANIMATION_IDLE;
        Log::e(fmt::format("Element not found: {},{},{},{},{} class {}", type_, subType, animationType, isAnimated,
                           piece_ ? piece_->toString() : "null", getClassName(type_)));
    }
}

// Creates the picture or animation that shows the piece while it lies still. Returns null if there is none for this kind of
// piece.
std::shared_ptr<rt::DisplayObject> BallImage::makeIdleImage() {
    const auto makePicture = [](const std::string& name) { return rt::make<rt::Picture>(pictures.texture(name)); };

    // A box has a picture for each number of cracks. `state` is 1 for a box without cracks.
    if (BallType::isBoxType(type_)) {
        const int state = piece_ ? piece_->currentState : BallType::DEFAULT_STATE_BALL;
        return makePicture(BallTextureName::BOX + std::to_string(state));
    }

    // A cherry bomb has a picture for each type of vegetable.
    if (subType == BallSubtype::CHERRY_BOMB) return makePicture(BallTextureName::CHERRY_BOMB + std::to_string(type_));

    // Some pieces are animated, for example flasks and bugs. Start their animation.
    if (const auto clip = makeIdleClip(type_, subType)) {
        rt::clock().add(*clip);
        return clip;
    }

    // All other pieces have the picture of their type. For example, an L bomb made of a tomato has the picture of a tomato.
    const std::string textureName = getClassName(type_);
    return looksLikePlainPiece(subType) && !textureName.empty() ? makePicture(textureName) : nullptr;
}

void BallImage::centreInCell(rt::DisplayObject& element) const {
    const bool isSandWorm = type_ == BallType::SAND_WORM_ATTACK || type_ == BallType::SAND_WORM_HOLE;
    const rt::Point centre = element.localBounds().centre();
    element.setPivot(centre.x, centre.y);
    element.setScale(1 / (isSandWorm ? sandWormTextureScale : TEXTURE_SCALE_ATLAS_MAIN));
    element.setPosition(BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0);
}

void BallImage::startAnimation(const std::string& animation) {
    // This function is only called for the animation "boring", which has no images. So the piece keeps its picture, and only
    // `animationType` changes.
    animationType = animation;
}

// Called when an animation of the piece ends, and before a new one begins. Shows the piece as it looks while it lies still.
void BallImage::stopMcCurrent() {
    const std::shared_ptr<rt::DisplayObject> oldImage = mcCurrent_;
    stopIfPlaying(oldImage);

    // When a bug flies or moves its wings, a second image shows this movement. Remove this image.
    const bool showsMovingBug = oldImage != idleImage_;
    if (showsMovingBug) oldImage->removeFromParent();

    showIdleImage();
    animationType = ANIMATION_IDLE;
}

void BallImage::showIdleImage() {
    if (idleImage_) {         // null if there is no image for this kind of piece
        addAt(idleImage_, 0); // behind the flame of a cherry bomb
        idleImage_->setVisible(true);
    }
    mcCurrent_ = idleImage_;
}

void BallImage::stopAnimation() {
    stopMcCurrent();
    const auto idleClip = std::dynamic_pointer_cast<rt::FrameClip>(idleImage_);
    const bool isBug = piece_ && piece_->isBug(); // stopMcCurrent() has also stopped the idle clip of a bug
    if (!idleClip || !isBug) return;
    rt::clock().add(*idleClip);
    idleClip->play();
}

// Marks the piece as dying, so that it no longer shakes as a hint. There are no images for this animation.
void BallImage::animateCollect() { animationType = ANIMATION_DIE; }

// Called when a box gets a crack, and when a bug unfolds its wings, flies or folds its wings. Shows this change. `state`: for a
// box, 1 plus the number of cracks; for a bug, one of the constants below.
void BallImage::updateIdleImage(int type, int subtype, int state) {
    if (BallType::isBoxType(type)) return showCrack(type, subtype, state);
    if (subtype != BallSubtype::BUG_BALL) return; // all other pieces keep their image
    switch (state) {
    // The bug unfolds its wings.
    case BugBall::TRANSFORM_STATE: return showBugClip(framesOfUnfoldingWings(type), ClipPlayback::Once);
    // The bug flies. This clip is repeated until the bug lands.
    case BugBall::FLY_STATE: return showBugClip(bugPictures.frames(bugFramePrefix(type, "fly")), ClipPlayback::Loop);
    // The bug folds its wings. This is the clip of the unfolding wings, played backwards.
    case BugBall::TRANSFORM_STATE_TO_IDLE: {
        std::vector<rt::TexturePtr> foldingWings = framesOfUnfoldingWings(type);
        std::ranges::reverse(foldingWings);
        return showBugClip(std::move(foldingWings), ClipPlayback::Once);
    }
    default: return;
    }
}

void BallImage::showCrack(int type, int subtype, int state) {
    const rt::TexturePtr& texture = pictures.texture(BallTextureName::BOX + std::to_string(state));
    if (!texture) return Log::e(fmt::format("noState{} {} stateParentBall: {}", type, subtype, state));
    if (const auto picture = std::dynamic_pointer_cast<rt::Picture>(idleImage_)) return picture->setTexture(texture);
    idleImage_ = add(rt::make<rt::Picture>(texture));
    mcCurrent_ = idleImage_;
    centreInCell(*idleImage_);
}

// Called when a bug unfolds its wings, flies or folds its wings. Shows this movement (`frames`) instead of the picture of the
// resting bug. The flight is repeated (ClipPlayback::Loop). The other two movements are played once.
void BallImage::showBugClip(std::vector<rt::TexturePtr> frames, ClipPlayback playback) {
    // Remove the previous movement. This shows the resting bug again, so hide it.
    stopMcCurrent();
    if (idleImage_) idleImage_->setVisible(false);

    // Show the new movement.
    const auto clip = add(makeClip(std::move(frames), bugFrameRate, playback));
    centreInCell(*clip);
    mcCurrent_ = clip;

    // When the wings are unfolded or folded, onTransformBugComplete() tells the bug. A flight does not end by itself.
    const bool isFlying = playback == ClipPlayback::Loop;
    if (!isFlying) clip->on(rt::FrameClip::COMPLETE, this, &BallImage::onTransformBugComplete);
    rt::clock().add(*clip); // starts the movement
}

// Called when a bug has unfolded or folded its wings.
void BallImage::onTransformBugComplete() {
    mcCurrent_->removeFromParent();
    dispatch(WINGS_CHANGED);
}

void BallImage::destroy() {
    if (idleImage_) idleImage_->dispose();
    dispose();
}

} // namespace hollyfen
