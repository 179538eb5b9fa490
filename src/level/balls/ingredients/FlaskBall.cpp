#include "level/balls/ingredients/FlaskBall.h"

#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"

namespace hollyfen {

void FlaskBall::crush() {
    const ExplosionPresets presets = setupExplosionParticles();
    emitParticles({presets.smoke, presets.explosion, presets.firstShards, presets.secondShards});
    if (parent()) burst();
    SoundManager::addPostSound(MSound::FLASK_BROKE);
    type = shiversType_;
}

} // namespace hollyfen
