#include "level/balls/ingredients/BoxBall.h"

#include "base/log/Log.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/balls/BallImage.h"
#include "level/balls/ingredients/BoxBallIcon.h"
#include "level/field/BubbleField.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

namespace hollyfen {

void BoxBall::onCreated() {
    IngredientBall::onCreated();
    icon_ = add(rt::make<BoxBallIcon>(type));
}

std::shared_ptr<BallImage> BoxBall::draw(const std::string& animation, int subtype) {
    auto image = IngredientBall::draw(animation, subtype);
    placeIcon();
    return image;
}

// Called when a piece beside the box is matched. Adds a crack to the box. When the box has three cracks, BubbleMatch opens it.
void BoxBall::addCrack() {
    ++currentState; // 1 plus the number of cracks

    // Show flying splinters and dust.
    emitParticles({ParticlesPreset::WOOD_SLIVER_BIG, ParticlesPreset::WOOD_SLIVER_SMALL});
    raiseDust();

    // Show the new crack and play its sound. One match can crack the box twice, so the box can get more than three cracks. There
    // is no picture and no sound for the additional cracks.
    if (currentState > BOX_OPEN_STATE) return;
    redraw();
    SoundManager::addPostSound(MSound::BOX_BROKEN + std::to_string(currentState - 1));
}

// Draws the dust behind the pieces. Dust in front of the box would make the box seem to fade.
void BoxBall::raiseDust() {
    rt::Sprite& ground = BubbleField::getInstance()->layerGround();
    const rt::Point at = localToOther({SIZE / 2.0, SIZE / 2.0}, ground);
    ParticleManager::createParticles(ground, ParticlesPreset::SAND_WORM_CREEPING_DUST, at.x, at.y);
}

void BoxBall::redraw() {
    if (currentImage) currentImage->updateIdleImage(type, getSubType(), currentState);
    placeIcon();
}

void BoxBall::placeIcon() {
    add(icon_); // moves the icon in front of the box
    icon_->updataRotatinAndPos(currentState);
}

void BoxBall::crush() {
    Log::i("crush BOX");
    activate();
    burst();
}

} // namespace hollyfen
