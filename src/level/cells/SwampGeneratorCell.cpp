#include "level/cells/SwampGeneratorCell.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "level/LevelPictures.h"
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
constexpr Emission emissions[] = {{ParticlesPreset::SWAMP_MIST, 0.05, 0.001}, {ParticlesPreset::SWAMP_PARTICLES, 0.07, 0.001}};
constexpr int manyFrogs = 6;

} // namespace

// Shows a breathing frog in the middle of the cell. Mist rises behind the frog.
void SwampGeneratorCell::onCreated() {
    constexpr rt::Point centre{cellSize / 2, cellSize / 2};
    mistPoint_ = add(rt::make<rt::Sprite>()); // emitParticles() adds the mist here
    mistPoint_->setPosition(centre.x, centre.y);
    const auto frog = add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "swamp_generator")));
    frog->setPivot(frog->width() / 2, frog->height()); // the frog's feet, which do not move when the frog breathes
    frog->setScale(1 / BallImage::TEXTURE_SCALE_ATLAS_MAIN);
    frog->setPosition(centre.x, centre.y + frog->height() / 2);
    PivotPoint::setToPoint(*this, centre);
    rt::clock().tween(frog.get(), breathSeconds).scaleYTo(breathScale * frog->scaleY()).repeatForever().alternateDirection();
    // If the field has many frogs, emitParticles() makes less mist for each of them.
    const BubbleField* field = BubbleField::getInstance();
    fieldHasFewFrogs_ = !field || field->getCountByType(CellType::SWAMP_GENERATOR) < manyFrogs;
    on(FRAME, this, &SwampGeneratorCell::emitParticles);
}

void SwampGeneratorCell::emitParticles() {
    for (const Emission& emission : emissions)
        if (rt::visualRandom().chance(fieldHasFewFrogs_ ? emission.chanceWithFewFrogs : emission.chanceWithManyFrogs))
            ParticleManager::createParticles(*mistPoint_, emission.preset);
}

} // namespace hollyfen
