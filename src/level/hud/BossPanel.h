#pragma once

#include "runtime/anim/FrameClip.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// The boss on his stand in the HUD. His mood follows his health, which is what the score lacks to 100.
class BossPanel : public rt::Owner {
public:
    static constexpr int BOSS_HP_100 = 100, BOSS_HP_75 = 75, BOSS_HP_50 = 50, BOSS_HP_25 = 25;

    explicit BossPanel(rt::Sprite& bossStand);
    void derstructor();

    void updateBossImage(); // after every hit
    void shoot();           // he swings, and at the end of the swing the boss's turn launches its shot

    // In stage pixels, at this moment: the ground may be shaking.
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

    rt::Sprite& stand_; // outlives the panel
    rt::Point bossPoint_;
    Clip shootClip_, damageClip_, figure_; // from back to front; the figure is a mood or the way into one
    std::size_t mood_ = 0, shownMood_ = 0;
    bool transformationPending_ = false;
    std::shared_ptr<rt::DelayedCall> rest_; // after a hit
    int shootStep_ = 0;                     // display frames since the swing began
};

} // namespace hollyfen
