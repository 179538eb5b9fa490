/*
 * Strikes the ground several times, half a second apart, and makes the claimed pieces jump in
 * widening rings. start() sorts the affected cells into rings and hides a crack and dust at the
 * epicentre, then a repeating clock calls strike() with a rising number. The rings must be sorted
 * before the first strike reads them. The last strike reports completion and removes the pictures
 * later.
 */
#include "games/bubble/animations/SuperMelonAnimation.h"

#include "Root3dAsset.h"
#include "games/bubble/BubbleField.h"
#include "games/bubble/Textures.h"
#include "games/bubble/animations/GroundShake.h"
#include "games/bubble/animations/PlayedClip.h"
#include "games/bubble/balls/BaseBall.h"
#include "modules/MSound.h"
#include "utils/SoundManager.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr double secondsBetweenStrikes = 0.5;
constexpr double jumpSeconds = 0.2, jumpHeight = 30, jumpScale = 1.1;
constexpr double shake = 1.1, strongerShake = 0.05; // of each further strike
constexpr double crackFades = 0.5, dustRises = 0.1, dustSettles = 0.5;
constexpr int milliseconds = 1000;

} // namespace

// Claims cherry bombs and bugs too, beyond the primitive pieces that the base class takes.
void SuperMelonAnimation::defineVulnerableItems() {
    claimWhere([](const BaseBall& piece) { return piece.isPrimitive() || piece.isCherryBomb() || piece.isBug(); });
}

void SuperMelonAnimation::start() {
    sortIntoRings();
    const auto picture = [this](const char* name) {
        auto hidden = centredPicture(textureOf(Root3dAsset::ATLAS_SUPER_EFFECTS, name), _epicentre.getCenterPoint());
        hidden->setAlpha(0);
        return hidden;
    };
    crack_ = picture("crack");
    _fieldContainer.addAt(crack_, 0); // under the pieces
    dust_ = _fieldContainer.add(picture("dust"));
    animationClock().every(
        secondsBetweenStrikes, this, [this] { strike(struck_++); }, strikes);
}

void SuperMelonAnimation::sortIntoRings() {
    const auto distance = [this](const BubblePosition& at) {
        return rt::Point{double(at.x) - _epicentre.x, double(at.y) - _epicentre.y}.length();
    };
    double farthest = 0;
    for (const BubblePosition& at : *_affectedCells) farthest = std::max(farthest, distance(at));
    // Rings are numbered outwards from 0: with 4 strikes and the farthest cell 5 away, a cell at
    // distance 2 gets 3 * 2 / 5 = 1.2, cut to ring 1.
    for (const BubblePosition& at : *_affectedCells) rings_[std::size_t((strikes - 1) * distance(at) / farthest)].push_back(at);
}

void SuperMelonAnimation::strike(int number) {
    if (number == 0) SoundManager::addPostSound(MSound::USE_SUPER_MELON);
    const bool anyJumps = lift(number);
    shakeGround(_fieldContainer.toGlobal(_epicentre.getCenterPoint()), shake + strongerShake * number);
    breakGround(number);
    if (number < strikes - 1) return;
    // Completion follows the last jump by a millisecond, at 201 ms, or comes after 1 ms when
    // nothing jumped.
    rt::timers().after((anyJumps ? jumpSeconds * milliseconds : 0) + 1, this, [this] { complete(); });
    rt::timers().after(milliseconds, this, [this] {
        crack_->dispose();
        dust_->dispose();
        leave();
    });
}

// After the last strike the pieces stay up until they are collected.
bool SuperMelonAnimation::lift(int number) {
    bool any = false;
    // Inner rings jump again at each strike, and ring n joins in at strike n.
    for (int ring = 0; ring <= number; ++ring) {
        for (const BubblePosition& at : rings_[std::size_t(ring)]) {
            const BubbleCell& cell = _fieldContainer.getCellByPosition(at);
            const BallPtr& piece = cell.ball();
            // The cell is read anew at each strike, so a piece that came in after the claim is
            // left alone.
            if (!piece || cell.isFrozen() || !hasClaimed(piece)) continue;
            piece->addContusion();
            rt::Tween& jump = animationClock().tween(piece.get(), jumpSeconds, rt::Ease::OutQuad);
            jump.y(piece->y() - jumpHeight).scale(piece->scaleX() * jumpScale);
            if (number < strikes - 1) jump.repeat(2).reverse();
            any = true;
        }
    }
    return any;
}

void SuperMelonAnimation::breakGround(int number) {
    rt::Clock& clock = animationClock();
    clock.removeTweens(crack_.get());
    crack_->setAlpha(1);
    clock.tween(crack_.get(), crackFades).alpha(0);
    // Dust takes 0.6 s to rise and settle but strikes come every 0.5 s, so the old tween has to go
    // first.
    clock.removeTweens(dust_.get());
    dust_->setScale(1);
    clock.tween(dust_.get(), dustRises, rt::Ease::OutQuad).alpha(1).onComplete([&clock, dust = dust_.get(), number] {
        clock.tween(dust, dustSettles).alpha(0).scale(2 + number);
    });
}

} // namespace hollyfen
