/*
 * Plays the super pepper's sound, leaves the throw itself to throwLater(), and supplies the seed
 * picture as the projectile's texture.
 */
#include "games/bubble/animations/SuperPepperAnimation.h"

#include "Root3dAsset.h"
#include "games/bubble/Textures.h"
#include "modules/MSound.h"
#include "utils/SoundManager.h"

namespace hollyfen {

void SuperPepperAnimation::start() {
    SoundManager::addPostSound(MSound::USE_SUPER_PEPPER);
    throwLater();
}

rt::TexturePtr SuperPepperAnimation::getProjectileTexture() const { return textureOf(Root3dAsset::ATLAS_SUPER_EFFECTS, "seed"); }

} // namespace hollyfen
