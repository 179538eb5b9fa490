#include "level/animations/powers/RayLBomb.h"

#include "data/BallType.h"
#include "runtime/anim/Clock.h"

namespace hollyfen {

namespace {

constexpr double tintStrength = 0.8;
constexpr double bodyAlpha = 0.9, frontAlpha = 0.8;
constexpr double bodyFadeSeconds = 0.42, frontGrowSeconds = 0.35, frontFadeSeconds = 0.35;

// An L bomb is a vegetable that shoots rays along its row and its column when it explodes. Returns the colour of these rays.
rt::Color rayColor(int vegetable) {
    switch (vegetable) {
    case BallType::WATERMELON: return 0x00ff3a; // green
    case BallType::PUMPKIN: return 0xffc600;    // orange
    case BallType::TOMATO: return 0xff2c35;     // red
    case BallType::AUBERGINE: return 0xcb41ff;  // purple
    case BallType::MELON: return 0xffff69;      // yellow
    default: return 0x00e7ff;                   // light blue, for the pepper
    }
}

} // namespace

rt::FilterPtr RayLBomb::getMatrixFilter(int vegetable) { return rt::Filter::tint(rayColor(vegetable), tintStrength); }

// Called when an L bomb explodes. Lets one of its rays grow over the cells that the bomb hits. The ray consists of two pictures.
void RayLBomb::spread() {
    // The first picture has the colour of the bomb.
    const auto body = rt::make<rt::Picture>(textureNamed("L-Bomb/L_ray"));
    body->setAlpha(bodyAlpha);
    body->setFilter(getMatrixFilter(vegetableType_));
    growAndFade(body, lengthInCells_, GROW_TIME, bodyFadeSeconds);

    // The second picture is a bright light in front of the first. It reaches one cell farther.
    const auto front = rt::make<rt::Picture>(textureNamed("L-Bomb/ray_front"));
    front->setAlpha(frontAlpha);
    front->setBlend(rt::Blend::Screen);
    growAndFade(front, lengthInCells_ + 1, frontGrowSeconds, frontFadeSeconds);

    // When the ray has faded, it removes itself.
    rt::clock().afterSeconds(GROW_TIME + bodyFadeSeconds, this, [this] { dispose(); });
}

} // namespace hollyfen
