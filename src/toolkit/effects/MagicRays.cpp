#include "toolkit/effects/MagicRays.h"

#include "assets/Root3dAsset.h"
#include "runtime/anim/Clock.h"
#include "runtime/display/Picture.h"

#include <cmath>
#include <numbers>

namespace hollyfen {
namespace {

constexpr double pi = std::numbers::pi;

struct Ring {
    int rayCount;
    double scale, alpha;
    double rotationSpeed; // rotation in each game step, in radians
};
constexpr Ring ringSettings[] = {{8, 1, 1, pi / 1440}, {12, 0.9, 1, -pi / 360}, {30, 0.8, 0.8, pi / 720}};

// Creates a ring of light rays. All rays begin at the centre of the ring and point outwards, like the spokes of a wheel. `ray`:
// the picture of a single ray.
rt::SpritePtr makeRing(const Ring& ring, const rt::TexturePtr& ray) {
    const auto sprite = rt::make<rt::Sprite>();
    for (int i = 0; i < ring.rayCount; ++i) {
        const auto picture = sprite->add(rt::make<rt::Picture>(ray));
        picture->setPivot(0, picture->height() / 2);      // the ray rotates around the middle of its left edge
        picture->setRotation(2 * pi * i / ring.rayCount); // the same angle between all rays
    }
    sprite->setScale(ring.scale);
    sprite->setAlpha(ring.alpha);
    return sprite;
}

// Returns a value between 0.5 and 1.
double pulse(double angle) { return 0.5 + 0.5 * std::abs(std::sin(angle)); }

} // namespace

// Creates the light rays that rotate behind the content of a window. They form three rings with different speeds.
void MagicRays::onCreated() {
    Sprite::onCreated();

    // All rays have the same picture.
    const rt::AtlasPtr atlas = Root3dAsset::getAtlas(Root3dAsset::ATLAS_PARTICLES);
    const rt::TexturePtr ray = atlas ? atlas->find("rayOfLight") : nullptr;
    for (std::size_t i = 0; i < rings_.size(); ++i) rings_[i] = add(makeRing(ringSettings[i], ray));

    setScale(2);
    setVisible(false); // until show() is called
}

void MagicRays::show() {
    on(FRAME, this, &MagicRays::rotateRings);
    rt::clock().removeTweens(this);
    setVisible(true);
    setAlpha(0);
    rt::clock().tween(this, 1, rt::Ease::OutQuad).fadeTo(1);
}

void MagicRays::hide() {
    rt::clock().removeTweens(this);
    rt::clock().tween(this, 0.5, rt::Ease::OutQuad).fadeTo(0).onComplete([this] {
        off(FRAME, this, &MagicRays::rotateRings);
        setVisible(false);
    });
}

void MagicRays::rotateRings() {
    for (std::size_t i = 0; i < rings_.size(); ++i) rings_[i]->setRotation(rings_[i]->rotation() + ringSettings[i].rotationSpeed);
    // The first two rings slowly become more and less transparent.
    rings_[0]->setAlpha(pulse(rings_[0]->rotation()));
    rings_[1]->setAlpha(pulse(rings_[1]->rotation() / 4));
    rings_[1]->setScale(2 - rings_[1]->alpha()); // the ring grows while it becomes transparent
}

} // namespace hollyfen
