#include "level/cells/SwampGeneratorCell.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "level/AtlasTextures.h"
#include "level/balls/BallImage.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

namespace hollyfen {

namespace {

constexpr double cellSize = FieldMeasures::CELL_SIZE;
constexpr double breathSeconds = 1.5, breathScale = 1.1;

// A particle effect of the frog.
struct Emission {
    const char* preset;
    double chanceWithFewFrogs, chanceWithManyFrogs; // chance in each game step that the effect starts
};
constexpr Emission particleEmissions[] = {{ParticlesPreset::SWAMP_MIST, 0.05, 0.001},
                                          {ParticlesPreset::SWAMP_PARTICLES, 0.07, 0.001}};
constexpr int manyFrogs = 6;

} // namespace

// Called when the field shows a frog, an obstacle from which the swamp spreads. Shows a breathing frog in the middle of the cell,
// and mist behind it.
void SwampGeneratorCell::onCreated() {
    // Add an empty sprite in the middle of the cell. emitParticles() later creates the mist in this sprite. It must be added
    // before the frog, so that the mist is behind the frog.
    constexpr rt::Point centre{cellSize / 2, cellSize / 2};
    mistLayer_ = add(rt::make<rt::Sprite>());
    mistLayer_->setPosition(centre.x, centre.y);

    // Add the frog in the middle of the cell. Its pivot is the point between its feet. This point stays in place when the frog
    // breathes. It lies half the frog's height below the middle of the cell.
    const auto frog = add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "swamp_generator")));
    frog->setPivot(frog->width() / 2, frog->height());
    frog->setScale(1 / BallImage::TEXTURE_SCALE_ATLAS_MAIN);
    frog->setPosition(centre.x, centre.y + frog->height() / 2);

    // If the whole obstacle is scaled later, it grows or shrinks around the middle of the cell.
    PivotPoint::setToPoint(*this, centre);

    // Let the frog breathe: it becomes a little taller and then returns to its normal height, forever.
    rt::clock().tween(frog.get(), breathSeconds).scaleYTo(breathScale * frog->scaleY()).repeatForever().alternateDirection();

    // From now on, emitParticles() creates new mist from time to time. It reads `fieldHasFewFrogs_`: if the field has many frogs,
    // each of them gets less mist.
    const BubbleField* field = BubbleField::getInstance();
    fieldHasFewFrogs_ = !field || field->getCountByType(CellType::SWAMP_GENERATOR) < manyFrogs;
    on(FRAME, this, &SwampGeneratorCell::emitParticles);
}

void SwampGeneratorCell::emitParticles() {
    for (const Emission& emission : particleEmissions)
        if (rt::visualRandom().chance(fieldHasFewFrogs_ ? emission.chanceWithFewFrogs : emission.chanceWithManyFrogs))
            ParticleManager::createParticles(*mistLayer_, emission.preset);
}

} // namespace hollyfen
