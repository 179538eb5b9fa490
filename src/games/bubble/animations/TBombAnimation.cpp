/*
 * Plays the boom clip at the epicentre and blasts the neighbours from there, then completes and
 * leaves after the same half second that the blast is given. The pictures belong to the class as a
 * whole, not to one bomb, and destructor() clears them.
 */
#include "games/bubble/animations/TBombAnimation.h"

#include "Root3dAsset.h"
#include "games/bubble/BubbleField.h"
#include "games/bubble/Textures.h"
#include "games/bubble/animations/PlayedClip.h"
#include "modules/MSound.h"
#include "utils/SoundManager.h"

namespace hollyfen {

namespace {

LevelPictures pictures(Root3dAsset::ATLAS_SUPER_EFFECTS);

constexpr double boomRate = 15;
constexpr double explodeSeconds = 0.5;

} // namespace

void TBombAnimation::destructor() { pictures.clear(); }

void TBombAnimation::start() {
    explode();
    SoundManager::addPostSound(MSound::USE_T_BOMB);
    rt::timers().after(explodeSeconds * 1000, this, [this] { completeAndLeave(); });
}

void TBombAnimation::explode() {
    const rt::Point centre = _epicentre.getCenterPoint();
    _boom = playClip(_fieldContainer, pictures.frames("T-Bomb/boom/"), boomRate, centre);
    blastNeighboursFromEpicentre(centre, explodeSeconds);
}

} // namespace hollyfen
