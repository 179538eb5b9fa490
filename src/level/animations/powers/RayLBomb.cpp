#include "level/animations/powers/RayLBomb.h"

#include "data/BallType.h"
#include "runtime/anim/Clock.h"

namespace hollyfen {

namespace {

constexpr double tint = 0.8;
constexpr double bodyAlpha = 0.9, frontAlpha = 0.8;
constexpr double bodyFades = 0.42, frontGrows = 0.35, frontFades = 0.35; // seconds

rt::Color colorOf(int vegetable) {
    switch (vegetable) {
    case BallType::WATERMELON: return 0x00ff3a;
    case BallType::PUMPKIN: return 0xffc600;
    case BallType::TOMATO: return 0xff2c35;
    case BallType::AUBERGINE: return 0xcb41ff;
    case BallType::MELON: return 0xffff69;
    default: return 0x00e7ff;
    }
}

} // namespace

rt::FilterPtr RayLBomb::getMatrixFilter(int vegetable) { return rt::Filter::tint(colorOf(vegetable), tint); }

void RayLBomb::spread() {
    const auto body = rt::make<rt::Picture>(textureNamed("L-Bomb/L_ray"));
    body->setAlpha(bodyAlpha);
    body->setFilter(getMatrixFilter(vegetable_));
    grow(body, cells_, GROW_TIME, bodyFades);
    const auto front = rt::make<rt::Picture>(textureNamed("L-Bomb/ray_front"));
    front->setAlpha(frontAlpha);
    front->setBlend(rt::Blend::Screen);
    grow(front, cells_ + 1, frontGrows, frontFades);
    rt::clock().after(GROW_TIME + bodyFades, this, [this] { dispose(); });
}

} // namespace hollyfen
