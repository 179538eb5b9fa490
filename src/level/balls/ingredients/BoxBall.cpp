#include "level/balls/ingredients/BoxBall.h"

#include "base/log/Log.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/balls/BallImage.h"
#include "level/balls/ingredients/BoxBallIcon.h"
#include "toolkit/particles/ParticlesPreset.h"

namespace hollyfen {

void BoxBall::created() {
    IngredientBall::created();
    icon_ = add(rt::make<BoxBallIcon>(type));
}

std::shared_ptr<BallImage> BoxBall::draw(const std::string& animation, int subtype) {
    auto image = IngredientBall::draw(animation, subtype);
    placeIcon();
    return image;
}

void BoxBall::update() {
    ++currentState;
    emit({ParticlesPreset::WOOD_SLIVER_BIG, ParticlesPreset::WOOD_SLIVER_SMALL, ParticlesPreset::SAND_WORM_CREEPING_DUST});
    if (currentState > OPEN_STATE) return; // one match can crack it twice; there is no picture and no sound beyond the last
    redraw();
    SoundManager::addPostSound(MSound::BOX_BROKEN + std::to_string(currentState - 1));
}

void BoxBall::redraw() {
    if (currentImage) currentImage->updateIdleImage(type, getSubType(), currentState);
    placeIcon();
}

void BoxBall::placeIcon() {
    add(icon_); // on top
    icon_->updataRotatinAndPos(currentState);
}

void BoxBall::crush() {
    Log::i("crush BOX");
    activate();
    burst();
}

} // namespace hollyfen
