#include "level/balls/ingredients/FlaskBall.h"

#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"

namespace hollyfen {

// Lets the flask burst. Its piece is then collected as shards, which the code calls "shivers".
void FlaskBall::crush() {
    const ExplosionPresets presets = setupExplosionParticles();
    emitParticles({presets.smoke, presets.explosion, presets.shards, presets.moreShards});
    if (parent()) burst();
    SoundManager::addPostSound(MSound::FLASK_BROKE);
    type = shiversType_;
}

} // namespace hollyfen
