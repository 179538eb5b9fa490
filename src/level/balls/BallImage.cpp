#include "level/balls/BallImage.h"

#include "assets/Root3dAsset.h"
#include "base/log/Log.h"
#include "data/LevelCodes.h"
#include "level/LevelPictures.h"
#include "level/balls/BallTextureName.h"
#include "level/balls/BaseBall.h"
#include "level/balls/creatures/BugBall.h"
#include "runtime/display/MinSizeSprite.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr LevelPictures pictures(Root3dAsset::ATLAS_CRYSTALS_MAIN), bugPictures(Root3dAsset::ATLAS_BUG);

constexpr double sandWormTextureScale = 1.7 * 0.83333; // the sand worm's frames have a lower resolution than the other textures
constexpr double bugFrameRate = 18;

// The name of a piece's texture, if this name differs from `PieceCode::name`.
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

// The idle animation of one type of piece. Pieces without a PieceClip have a still picture, except bugs: makeIdleImage() creates
// their animation without a PieceClip.
struct PieceClip {
    int type;
    const char* nameSuffix; // the names of the frames begin with the piece's texture name plus this text
    double frameRate;
    bool loop;
};
constexpr PieceClip pieceClips[] = {
    {BallType::PEPPERBOX, "", 15, true},
    {BallType::FLASK_GREEN, "", 15, true},
    {BallType::FLASK_RED, "", 15, true},
    {BallSubtype::WORM_TRANFORM_2, "/worm_transform", 30, false},
    {BallType::WORM, "/worm_transform", 30, false},
    {BallType::SAND_WORM_ATTACK, "", 20, false},
    {BallType::SAND_WORM_HOLE, "", 15, false},
};

bool isSandWorm(int type) { return type == BallType::SAND_WORM_ATTACK || type == BallType::SAND_WORM_HOLE; }

// Returns true if a piece of this subtype looks like a plain piece of its type, apart from an aura.
bool hasPlainImage(int subtype) {
    return subtype == BallSubtype::DEFAULT || subtype == BallSubtype::SUPERBOMB || subtype == BallSubtype::L_BOMB ||
           subtype == BallSubtype::T_BOMB ||
           (subtype >= BallSubtype::SUPERBOMB_PUMPKIN && subtype <= BallSubtype::SUPERBOMB_AUBERGINE);
}

std::string bugFramePrefix(int type, const char* state) { return fmt::format("type_{}/{}/", type, state); }

std::shared_ptr<rt::FrameClip> makeClip(std::vector<rt::TexturePtr> frames, double rate, bool loop) {
    auto clip = rt::make<rt::FrameClip>(std::move(frames), rate);
    clip->setLoop(loop);
    return clip;
}

} // namespace

std::string BallImage::getClassName(int type) {
    if (BallType::isBaseType(type)) return fmt::format("Crystal_{}_idle", type);
    const auto found = std::ranges::find(pieceTextureNames, type, &PieceTextureName::type);
    if (found != std::end(pieceTextureNames)) return found->name;
    const PieceCode* const piece = PieceCode::find(type);
    return piece ? piece->name : std::string();
}

BallImage::BallImage(int type, int subtype, std::string animation, bool start, BaseBall* owner)
    : animationType(std::move(animation)), subType(subtype), type_(type), startsAnimation_(start), piece_(owner) {}

void BallImage::onCreated() {
    mcCurrent_ = idleImage_ = makeIdleImage();
    if (idleImage_) {
        // If the textures are missing, add an invisible placeholder, so that the piece still has its normal size. For example,
        // the piece's size decides how far the player must swipe.
        if (idleImage_->localBounds().empty()) add(rt::make<rt::MinSizeSprite>(BaseBall::SIZE, BaseBall::SIZE));
        centreInCell(*idleImage_);
        add(idleImage_);
    } else {
        Log::e(fmt::format("Element not found: {},{},{},{},{} class {}", type_, subType, animationType, startsAnimation_,
                           piece_ ? piece_->toString() : "null", getClassName(type_)));
    }
    if (startsAnimation_) startAnimation();
    if (animationType == ANIMATION_DIE) animateCollect();
}

std::shared_ptr<rt::DisplayObject> BallImage::makeIdleImage() {
    const auto still = [](const std::string& name) { return rt::make<rt::Picture>(pictures.texture(name)); };
    if (BallType::isBoxType(type_)) return still(BallTextureName::BOX + std::to_string(piece_ ? piece_->currentState : 1));
    if (subType == BallSubtype::CHERRY_BOMB) return still(BallTextureName::CHERRY_BOMB + std::to_string(type_));
    const std::string name = getClassName(type_);
    const auto rule = std::ranges::find(pieceClips, type_, &PieceClip::type);
    std::shared_ptr<rt::FrameClip> clip;
    if (rule != std::end(pieceClips))
        clip = makeClip(pictures.frames(name + rule->nameSuffix), rule->frameRate, rule->loop);
    else if (subType == BallSubtype::BUG_BALL)
        clip = makeClip(bugPictures.frames(bugFramePrefix(type_, "idle")), bugFrameRate, true);
    else if (!name.empty() && (hasPlainImage(subType) || type_ == BallSubtype::WORM_TRANFORM_1))
        return still(name);
    if (clip) rt::clock().add(*clip);
    return clip;
}

void BallImage::centreInCell(rt::DisplayObject& element) const {
    const rt::Point centre = element.localBounds().centre();
    element.setPivot(centre.x, centre.y);
    element.setScale(1 / (isSandWorm(type_) ? sandWormTextureScale : TEXTURE_SCALE_ATLAS_MAIN));
    element.setPosition(BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0);
}

void BallImage::startAnimation(const std::string& animation) {
    // This function is only called for the animations "hint" and "boring", which have no images. So the piece keeps its picture,
    // and only `animationType` changes.
    if (!animation.empty()) animationType = animation;
}

void BallImage::stopMcCurrent() {
    if (const auto clip = std::dynamic_pointer_cast<rt::FrameClip>(mcCurrent_); clip && clip->playing()) {
        clip->off(rt::FrameClip::COMPLETE);
        clip->pause();
        rt::clock().remove(*clip);
        clip->removeFromParent();
    }
    if (idleImage_) {
        addAt(idleImage_, 0); // index 0: behind the flame of a cherry bomb
        idleImage_->setVisible(true);
    }
    mcCurrent_ = idleImage_;
    animationType = ANIMATION_IDLE;
}

void BallImage::stopAnimation() {
    stopMcCurrent();
    const auto clip = std::dynamic_pointer_cast<rt::FrameClip>(idleImage_);
    if (!clip || !piece_ || !piece_->isBug()) return;
    rt::clock().add(*clip);
    clip->play();
}

void BallImage::animateCollect() { animationType = ANIMATION_DIE; }

void BallImage::updateIdleImage(int type, int subtype, int state) {
    if (BallType::isBoxType(type)) return showCrack(type, subtype, state);
    if (subtype != BallSubtype::BUG_BALL) return;
    switch (state) {
    case BugBall::TRANSFORM_STATE: return showBugClip(unfoldClip_, bugPictures.frames(bugFramePrefix(type, "transform")), false);
    case BugBall::FLY_STATE: return showBugClip(flyClip_, bugPictures.frames(bugFramePrefix(type, "fly")), true);
    case BugBall::TRANSFORM_STATE_TO_IDLE: {
        std::vector<rt::TexturePtr> folding = bugPictures.frames(bugFramePrefix(type, "transform"));
        std::ranges::reverse(folding);
        return showBugClip(foldClip_, std::move(folding), false);
    }
    default: return;
    }
}

void BallImage::showCrack(int type, int subtype, int state) {
    const rt::TexturePtr& texture = pictures.texture(BallTextureName::BOX + std::to_string(state));
    if (!texture) return Log::e(fmt::format("noState{} {} stateParentBall: {}", type, subtype, state));
    if (const auto picture = std::dynamic_pointer_cast<rt::Picture>(idleImage_)) return picture->setTexture(texture);
    mcCurrent_ = idleImage_ = add(rt::make<rt::Picture>(texture));
    centreInCell(*idleImage_);
}

void BallImage::showBugClip(std::shared_ptr<rt::FrameClip>& place, std::vector<rt::TexturePtr> frames, bool loop) {
    stopMcCurrent();
    if (frames.empty() && !loop) Log::e("[BallImage] the clip has no frames: bug", type_);
    if (idleImage_) idleImage_->setVisible(false); // otherwise, the bug's closed shell would be visible behind its open shell
    if (place) place->dispose();
    place = add(makeClip(std::move(frames), bugFrameRate, loop));
    centreInCell(*place);
    mcCurrent_ = place;
    if (!loop) place->on(rt::FrameClip::COMPLETE, this, &BallImage::onTransformBugComplete);
    rt::clock().add(*place);
}

void BallImage::onTransformBugComplete() {
    for (const auto& clip : {unfoldClip_, foldClip_}) {
        if (!clip) continue;
        clip->off(rt::FrameClip::COMPLETE);
        clip->removeFromParent();
    }
    dispatch(WINGS_CHANGED);
}

void BallImage::destroy() {
    // Some clips may have been removed from this sprite. The call of dispose() below does not reach them, so dispose them here.
    for (const std::shared_ptr<rt::FrameClip>& clip : {flyClip_, unfoldClip_, foldClip_})
        if (clip) clip->dispose();
    if (idleImage_) idleImage_->dispose();
    dispose();
}

} // namespace hollyfen
