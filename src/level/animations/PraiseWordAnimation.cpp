#include "level/animations/PraiseWordAnimation.h"

#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "base/lang/LangManager.h"
#include "level/animations/PlayedClip.h"
#include "runtime/data/Random.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

namespace hollyfen {

namespace {
constexpr double smallestScale = 0.6, growSeconds = 0.7, fadeSeconds = 0.2;
constexpr double glowAlpha = 0.9, glowRiseSeconds = 0.3, glowFadeSeconds = 0.5;
} // namespace

void PraiseWordAnimation::onCreated() {
    setTouchable(false);
    const std::string folder = LangManager::language == LangManager::RU ? "" : "praise_en/";
    word_ = add(makeCentredPicture(textureOf(Root3dAsset::ATLAS_ICONS, folder + name()), {})); // name() is the word of praise
    glow_ = add(makeCentredPicture(textureOf(Root3dAsset::ATLAS_PARTICLES, "mist/mistGreenOrange"), {}));
    stars_ = add(rt::make<rt::Sprite>());
}

// Called after a great move. Shows a word of praise, such as "excellent", with a glow and some stars.
void PraiseWordAnimation::start() {
    // Let the word grow to its full size. Then it shrinks and fades, and this animation removes itself.
    word_->setScale(smallestScale);
    rt::clock().tween(word_.get(), growSeconds, rt::Ease::OutQuad).scaleTo(1).onComplete([this] {
        rt::clock().tween(word_.get(), fadeSeconds, rt::Ease::InQuad).scaleTo(smallestScale).alphaTo(0).onComplete([this] {
            dispose();
        });
    });

    // Show a glow behind the word, and several short bursts of stars on it.
    showGlow();
    constexpr double secondsBetweenSplashes = STARS_SHOW_TIME / 1000.0 / STARS_SPLASHES;
    rt::clock().everySeconds(
        secondsBetweenSplashes, this, [this] { splashStars(); }, STARS_SPLASHES);
}

// Lets a glow appear behind a word of praise. The glow gets wider all the time and finally fades.
void PraiseWordAnimation::showGlow() {
    // At first, the glow is invisible and narrow.
    glow_->setBlend(rt::Blend::Screen);
    glow_->setAlpha(0);
    if (glow_->localBounds().empty()) return; // the glow's texture is missing
    glow_->setWidth(word_->localBounds().width / 2);
    glow_->setHeight(2 * word_->height());

    // Let the glow appear while it becomes twice as wide as at the start. Then let it fade while it becomes three times as wide.
    const double startScaleX = glow_->scaleX();
    rt::clock()
        .tween(glow_.get(), glowRiseSeconds, rt::Ease::OutQuad)
        .scaleXTo(2 * startScaleX)
        .alphaTo(glowAlpha)
        .onComplete([this, startScaleX] {
            rt::clock().tween(glow_.get(), glowFadeSeconds, rt::Ease::InQuad).scaleXTo(3 * startScaleX).alphaTo(0);
        });
}

// Shows the next burst of stars on the word. The bursts move from right to left.
void PraiseWordAnimation::splashStars() {
    const double x = word_->localBounds().width * (double(splashesLeft_) / STARS_SPLASHES - 0.5);
    const double y = word_->height() * (rt::visualRandom().fraction() - 0.5);
    --splashesLeft_;
    ParticleManager::createParticles(*stars_, ParticlesPreset::PRAISE_WORD_STARS, x, y);
}

} // namespace hollyfen
