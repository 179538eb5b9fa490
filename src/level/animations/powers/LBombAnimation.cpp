#include "level/animations/powers/LBombAnimation.h"

#include "assets/Root3dAsset.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/AtlasTextures.h"
#include "level/BubbleMain.h"
#include "level/animations/PlayedClip.h"
#include "level/animations/powers/RayLBomb.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"

#include <algorithm>
#include <numbers>

namespace hollyfen {

namespace {

constexpr double pi = std::numbers::pi;

struct Side {
    double angle;                     // in radians; 0: to the right
    bool (*contains)(int dx, int dy); // true if a cell is on this side of the bomb; dx, dy: distance from the bomb in cells
};
constexpr Side sidesOfBomb[] = {
    {pi, [](int dx, int) { return dx < 0; }},
    {0, [](int dx, int) { return dx > 0; }},
    {-pi / 2, [](int dx, int dy) { return dx == 0 && dy < 0; }},
    {pi / 2, [](int dx, int dy) { return dx == 0 && dy > 0; }},
};

constexpr double glowStartScale = 0.2, glowScale = 1.3, glowAlpha = 0.8, glowEndAlpha = 0.1;
constexpr double glowGrowSeconds = 0.2, glowFadeSeconds = 0.4;

} // namespace

// Called when an L bomb explodes. An L bomb is a vegetable that hits all cells in its row and its column. Shows rays of light
// along these cells, and a glow at the bomb.
void LBombAnimation::start() {
    const BallPtr& bomb = epicentre_.ball();
    const int vegetable = bomb ? bomb->type : 0; // determines the colour of the explosion

    // Show the rays. Then move the bomb in front of them, and show the glow in front of the bomb.
    shootRays(vegetable);
    if (bomb && bomb->parent()) bomb->parent()->setIndexOf(*bomb, bomb->parent()->childCount() - 1);
    showGlow(vegetable);
    SoundManager::addPostSound(MSound::USE_L_BOMB);

    // When the rays have reached their full length, let the turn continue.
    animationClock().afterSeconds(RayLBomb::GROW_TIME, this, [this] { reportCompletionAndShutDown(); });
}

// Called when an L bomb explodes. Shoots a ray of light to the left, to the right, upwards and downwards. `vegetable`: type of
// the bomb, which determines the colour of the rays.
void LBombAnimation::shootRays(int vegetable) {
    const rt::Point centre = epicentre_.getCenterPoint();
    for (const Side& side : sidesOfBomb) {
        // Count the cells that the bomb hits on this side. The ray covers all of them. If there are none, there is no ray.
        const auto cellCount = std::ranges::count_if(
            *affectedCells_, [&](const BubblePosition& at) { return side.contains(at.x - epicentre_.x, at.y - epicentre_.y); });
        if (cellCount == 0) continue;

        // Create the ray at the bomb, turn it to this side and let it grow.
        const auto ray = fieldContainer_.add(rt::make<RayLBomb>(int(cellCount), vegetable));
        ray->setTouchable(false);
        ray->setPosition(centre.x, centre.y);
        ray->setRotation(side.angle);
        ray->spread();
    }
}

// Called when an L bomb explodes. Shows a glow in the colour of the vegetable, and a white star in front of it.
void LBombAnimation::showGlow(int vegetable) {
    constexpr std::string_view colouredGlow = "L-Bomb/glow_bg", whiteStar = "L-Bomb/glow_ray";
    for (const std::string_view name : {colouredGlow, whiteStar}) {
        // Create the picture, small at first.
        const rt::TexturePtr texture = textureOf(Root3dAsset::ATLAS_SUPER_EFFECTS, name);
        if (!texture) continue;
        const auto light = fieldContainer_.add(makeCentredPicture(texture, epicentre_.getCenterPoint(), glowStartScale));
        if (name == colouredGlow)
            light->setFilter(RayLBomb::getMatrixFilter(vegetable)); // colours the picture
        else
            light->setBlend(rt::Blend::Screen);

        // Let the picture grow. Then it fades and disappears.
        rt::Clock& clock = BubbleMain::levelClock();
        clock.tween(light.get(), glowGrowSeconds, rt::Ease::OutQuad)
            .scaleTo(glowScale)
            .alphaTo(glowAlpha)
            .onComplete([&clock, light = light.get()] {
                clock.tween(light, glowFadeSeconds).alphaTo(glowEndAlpha).onComplete([light] { light->dispose(); });
            });
    }
}

} // namespace hollyfen
