#pragma once

#include "runtime/anim/FrameClip.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Shows the boss on his stand beside the field. His health is 100 minus the score of the level.
class BossPanel : public rt::CallbackOwner {
public:
    static constexpr int BOSS_HP_100 = 100, BOSS_HP_75 = 75, BOSS_HP_50 = 50, BOSS_HP_25 = 25;

    explicit BossPanel(rt::Sprite& bossStand);
    void removeBoss();

    void updateBossImage(); // must be called each time a collected item hits the boss
    void shoot();           // lets the boss swing his arm; then BossHitManager launches the shot

    // The next two functions return positions in stage pixels. Do not store these positions, because they change while the ground
    // is shaking.
    rt::Point getTargetPoint() const;    // the point at which collected items hit the boss
    rt::Point getShotStartPoint() const; // the point from which the boss's shots fly
    std::string shownClipName() const;

private:
    using Clip = std::shared_ptr<rt::FrameClip>;

    Clip makeClip(const char* frames);
    void replaceMoodClip(const char* frames);
    void updateMoodClipVisibility();
    void playDamageAnimation();
    void endDamageAnimation();
    void playTransition();
    void setBossMood();
    void showNextShootingFrame();

    rt::Sprite& bossStand_; // must outlive this object
    rt::Point bossFeetPosition_;
    // `shootingClip_` shows the boss while he shoots, and `damageClip_` while he is hit. At other times, `moodClip_` shows his
    // present mood.
    Clip shootingClip_, damageClip_, moodClip_;
    std::size_t mood_ = 0, shownMood_ = 0;
    bool isMoodChangePending_ = false; // true if the change to a new mood must be shown after the "damage" animation
    std::shared_ptr<rt::DelayedCall> damageEndTimer_; // null: not running
    int elapsedFrames_ = 0;                           // number of frames since the boss has begun to swing his arm
};

} // namespace hollyfen
