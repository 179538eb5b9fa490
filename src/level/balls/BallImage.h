#pragma once

#include "runtime/anim/FrameClip.h"
#include "runtime/data/CallbackOwner.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

class BaseBall;

enum class ClipPlayback { Once, Loop };

// The image of a piece, scaled to its cell. A piece creates a new BallImage whenever its look changes.
class BallImage : public rt::Sprite {
public:
    static constexpr const char* ANIMATION_IDLE = "idle";
    static constexpr const char* ANIMATION_HINT = "hint";
    static constexpr const char* ANIMATION_BORING = "boring";
    static constexpr const char* ANIMATION_COLLECT = "collect";
    static constexpr const char* ANIMATION_DIE = "die";
    static constexpr double TEXTURE_SCALE_ATLAS_MAIN = 2;  // the main atlas has twice the resolution of the field
    static constexpr const char* WINGS_CHANGED = "change"; // sent when a bug has folded or unfolded its wings

    // `piece`: the piece that shows the image; null if the image is shown without a piece.
    BallImage(int type, int subtype, std::string animation, BaseBall* piece = nullptr);
    static std::string getClassName(int type);

    std::string animationType;
    int subType;
    std::shared_ptr<rt::DisplayObject> mcCurrent_; // the clip or picture that is shown now

    void startAnimation(const std::string& animation);
    void stopAnimation();
    void animateCollect();
    // Shows the new state of a box or a bug. `state`: for a box, BaseBall::currentState; for a bug, an animation state of
    // BugBall.
    void updateIdleImage(int type, int subtype, int state);
    void destroy();

protected:
    void onCreated() override;

private:
    std::shared_ptr<rt::DisplayObject> makeIdleImage();
    void centreInCell(rt::DisplayObject& element) const;
    void stopMcCurrent();
    void showIdleImage();
    void showCrack(int type, int subtype, int state);
    void showBugClip(std::vector<rt::TexturePtr> frames, ClipPlayback playback);
    void onTransformBugComplete();

    int type_;
    rt::Weak<BaseBall> piece_;
    std::shared_ptr<rt::DisplayObject> idleImage_;
};

} // namespace hollyfen
