#include "level/animations/powers/SuperTomatoAnimation.h"

#include "assets/Root3dAsset.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/AtlasTextures.h"
#include "level/animations/PlayedClip.h"
#include "level/field/BubbleField.h"

#include <cstdlib>
#include <map>
#include <numbers>

namespace hollyfen {

namespace {

constexpr double pi = std::numbers::pi;
constexpr double blastFrameRate = 15;
// The blast normally lasts as long as its animation. This duration is only used if the animation's 13 pictures are not loaded.
constexpr double blastSeconds = 13 / blastFrameRate;

constexpr double waveSeconds = 3, waveGrowthSeconds = 0.6; // duration of a wave; time in which it grows to `waveScale`
constexpr double waveStartScale = 0.2, waveScale = 1.5, waveEndScale = 2;

enum class Direction { Up, Right, Down, Left };
constexpr double waveAngles[] = {-pi / 2, 0, pi / 2, pi}; // by Direction

// Returns the direction of the wave that reaches a cell. `dx`, `dy`: distance from the tomato in cells.
Direction waveDirection(int dx, int dy) {
    if (dx != 0) return dx < 0 ? Direction::Left : Direction::Right;
    return dy < 0 ? Direction::Up : Direction::Down;
}

} // namespace

// Called when a super tomato explodes. Shows the explosion, and waves that fly away from it to the other cells that the tomato
// hits.
void SuperTomatoAnimation::start() {
    // Show the explosion. It covers the tomato and the cells around it.
    const auto blast = playClip(fieldContainer_, framesOf(Root3dAsset::ATLAS_SUPER_EFFECTS, "TomatoBlast"), blastFrameRate,
                                epicentre_.getCenterPoint());

    // Count the other cells in each of the four directions.
    std::map<Direction, int> cellCounts;
    for (const BubblePosition& at : *affectedCells_) {
        const int dx = at.x - epicentre_.x, dy = at.y - epicentre_.y;
        const bool isCoveredByBlast = std::abs(dx) <= 1 && std::abs(dy) <= 1;
        if (!isCoveredByBlast) ++cellCounts[waveDirection(dx, dy)];
    }

    // Send a wave in each of these directions. The more cells there are, the farther the wave flies.
    for (const auto& [direction, cellCount] : cellCounts) sendWave(waveAngles[int(direction)], cellCount);
    SoundManager::addPostSound(MSound::USE_SUPER_TOMATO); // plays only once, even if several tomatoes explode together

    // The turn goes on after the explosion. It does not wait for the waves.
    const double seconds = blast->frameCount() > 0 ? blast->totalSeconds() : blastSeconds;
    animationClock().afterSeconds(seconds, this, [this] { reportCompletionAndShutDown(); });
}

// Called when a super tomato explodes. Sends a wave from the tomato in one direction.
// - angle: the direction in radians
// - cells: how far the wave flies, in cells
void SuperTomatoAnimation::sendWave(double angle, int cells) {
    const rt::TexturePtr texture = textureOf(Root3dAsset::ATLAS_SUPER_EFFECTS, "TomatoWave");
    if (!texture) return;

    // Create an invisible line, which starts at the tomato and is rotated in the wave's direction.
    const auto line = fieldContainer_.add(rt::make<rt::Sprite>());
    line->setTouchable(false);
    line->setPosition(epicentre_.getCenterPoint().x, epicentre_.getCenterPoint().y);
    line->setRotation(angle);

    // Put a small wave at the start of the line.
    const auto wave = line->add(rt::make<rt::Picture>(texture));
    wave->setPivot(0, texture->height() / 2);
    wave->setScale(waveStartScale);

    // Move the wave along the line. At the end, remove both.
    rt::Clock& clock = animationClock();
    clock.tween(wave.get(), waveSeconds).moveXTo(cells * FieldMeasures::CELL_SIZE).onComplete([line = line.get()] {
        line->dispose();
    });

    // At the same time, the wave first grows quickly. Then it slowly gets wider and fades.
    clock.tween(wave.get(), waveGrowthSeconds, rt::Ease::OutQuad).scaleTo(waveScale).onComplete([&clock, wave = wave.get()] {
        clock.tween(wave, waveSeconds - waveGrowthSeconds, rt::Ease::InQuad).scaleYTo(waveEndScale).alphaTo(0);
    });
}

} // namespace hollyfen
