#include "level/animations/powers/TBombAnimation.h"

#include "assets/Root3dAsset.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/AtlasTextures.h"
#include "level/animations/PlayedClip.h"
#include "level/field/BubbleField.h"

namespace hollyfen {

namespace {

constexpr AtlasTextures pictures(Root3dAsset::ATLAS_SUPER_EFFECTS);

constexpr double explosionFrameRate = 15;
constexpr double explodeSeconds = 0.5;

} // namespace

void TBombAnimation::start() {
    explode();
    SoundManager::addPostSound(MSound::USE_T_BOMB);
    rt::timers().afterMilliseconds(explodeSeconds * 1000, this, [this] { reportCompletionAndShutDown(); });
}

void TBombAnimation::explode() {
    const rt::Point centre = epicentre_.getCenterPoint();
    explosionClip_ = playClip(fieldContainer_, pictures.frames("T-Bomb/boom/"), explosionFrameRate, centre);
    blastNeighboursFromEpicentre(centre, explodeSeconds);
}

} // namespace hollyfen
