/*
 * Keeps the name of the animation that a piece's picture is in: starting sets it, stopping returns
 * it to idle, and collecting switches it to the dying one.
 */
#include "games/bubble/balls/BallImage.h"

#include "games/bubble/balls/BaseBall.h"

// Not built yet.
namespace hollyfen {

BallImage::BallImage(int type, int subtype, std::string animation, bool start, BaseBall* owner)
    : animationType(std::move(animation)), subType(subtype), type_(type), start_(start), owner_(owner) {}
void BallImage::created() {}
std::string BallImage::getClassName(int) { return {}; }
void BallImage::destructor() {}
void BallImage::startAnimation(const std::string& animation) {
    // An empty name keeps the animation that was set before.
    if (!animation.empty()) animationType = animation;
}
void BallImage::stopAnimation() { animationType = ANIMATION_IDLE; }
void BallImage::animateCollect() { animationType = ANIMATION_DIE; }
void BallImage::updateIdleImage(int, int, int) {}
void BallImage::destroy() { dispose(); }

} // namespace hollyfen
