#include "level/animations/powers/SuperPepperAnimation.h"

#include "assets/Root3dAsset.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/AtlasTextures.h"

namespace hollyfen {

void SuperPepperAnimation::start() {
    SoundManager::addPostSound(MSound::USE_SUPER_PEPPER);
    throwProjectilesLater();
}

rt::TexturePtr SuperPepperAnimation::getProjectileTexture() const { return textureOf(Root3dAsset::ATLAS_SUPER_EFFECTS, "seed"); }

} // namespace hollyfen
