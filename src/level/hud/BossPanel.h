#pragma once

#include "runtime/anim/FrameClip.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// The boss on his stand in the HUD. His health is 100 minus the score, and his mood depends on his health.
class BossPanel : public rt::Owner {
public:
    static constexpr int BOSS_HP_100 = 100, BOSS_HP_75 = 75, BOSS_HP_50 = 50, BOSS_HP_25 = 25;

    explicit BossPanel(rt::Sprite& bossStand);
    void derstructor();

    void updateBossImage(); // call it after every hit
    void shoot();           // plays the swing; at its end, BossHitManager launches the shot

    // Positions in stage pixels. Do not store them, because they change while the ground is shaking.
    rt::Point getTargetPoint() const;
    rt::Point getShotStartPoint() const;
    std::string shownClip() const; // the name of the frames that the player sees

private:
    using Clip = std::shared_ptr<rt::FrameClip>;

    Clip makeClip(const char* frames);
    void replaceFigure(const char* frames);
    void showFigureIfFree();
    void playDamage();
    void finishDamage();
    void playTransition();
    void setBossMood();
    void stepShoot();

    rt::Sprite& stand_; // must outlive this object
    rt::Point bossPoint_;
    Clip shootClip_, damageClip_, figure_; // from back to front; figure_ shows a mood or the transition to a mood
    std::size_t mood_ = 0, shownMood_ = 0;
    bool transformationPending_ = false;
    std::shared_ptr<rt::DelayedCall> rest_; // pause after a hit
    int shootStep_ = 0;                     // frames since the swing began
};

} // namespace hollyfen
