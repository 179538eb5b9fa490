#include "level/hud/MegaHarvesterPanel.h"

#include "app/Display.h"
#include "base/Dim.h"
#include "base/TimeoutUtil.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "level/BubbleMain.h"
#include "level/mechanics/MegaHarvest.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"
#include "tutorial/HelperHF.h"

#include <cmath>

namespace hollyfen {

namespace {
constexpr double riseSeconds = 0.4, growSeconds = 0.5, fallSeconds = 0.4;
constexpr double millisecondsOnScreen = 1500;
constexpr double startDistanceBelow = 100, fallDepth = 700;
} // namespace

void MegaHarvesterPanel::fillLayout() { setTextOf("tfHeroMode", LangManager::get("hero_mode")); }

// Shows the panel. If other dialogs are open, the panel waits in a queue. When they have closed, the queue calls this function
// again.
void MegaHarvesterPanel::show() {
    if (Display::isMap() || onScreen()) return;
    const bool isClosed = !prepareToShow();
    if (isClosed) return;
    Log::add("Show", className());
    LevelState::current().on(LevelState::END, this, &MegaHarvesterPanel::destruct);
    const bool mustWait = !enterQueue(QueuePlace::Last);
    if (mustWait) return;
    PanelOnScreen = true;
    appear();
    setTouchable(true);
    SoundManager::playSound(MSound::START_MEGAHARVEST);
}

void MegaHarvesterPanel::setStartDefaultPosAndTween() {
    const double height = dialogBounds().height;
    setPosition(centredPosition(dialogBounds()).x, Dim::guiRect.height + height + startDistanceBelow);
    slide(std::trunc((Dim::guiRect.height - height) / 2), riseSeconds, rt::Ease::OutQuad, [this] { onShowCompleteHandler(); });
    setScale(0.9);
    setAlpha(0);
    rt::clock().tween(this, growSeconds, rt::Ease::OutBack).scaleTo(1).alphaTo(1);
}

void MegaHarvesterPanel::onShowCompleteHandler() {
    Dialog::onShowCompleteHandler();
    rt::timers().afterMilliseconds(millisecondsOnScreen, this, [this] { hide(); });
    const auto tinsel = rt::make<rt::Sprite>();
    addAt(tinsel, 0); // behind all other parts of the panel
    // The tinsel flies to both sides, at two heights. It starts near the middle of the panel.
    const double startX = dialogBounds().width / 2.4, lowerY = dialogBounds().height / 1.7;
    for (const double y : {lowerY, lowerY - 50}) {
        ParticleManager::createParticles(*tinsel, ParticlesPreset::TINSEL_RIGHT, startX + 50, y);
        ParticleManager::createParticles(*tinsel, ParticlesPreset::TINSEL_LEFT, startX - 50, y);
    }
}

void MegaHarvesterPanel::hide() {
    if (isClosingOrClosed()) return;
    addTweedShadowHide();
    Log::add("Hide", className());
    slideOut(std::trunc((Dim::H_S - dialogBounds().height) / 2 + fallDepth), fallSeconds, rt::Ease::InQuad);
    rt::clock().tween(this, fallSeconds, rt::Ease::InQuad).alphaTo(0);
}

// Starts the bonus round. Before the player's first bonus round, the tutorial explains what happens in it.
void MegaHarvesterPanel::onHideCompleteHandler() {
    BubbleMain* const level = BubbleMain::getInstance();
    Dialog::onHideCompleteHandler(); // destroys this panel, so do not use its members after this line
    if (!level || !level->field()) return;
    MegaHarvest::getInstance().megaHarvester = true; // from now on, MegaHarvest::isActive() returns true
    const bool hasOpenedExplanation = HelperHF::onHarvestMode();
    if (hasOpenedExplanation) return; // when the explanation has closed, the tutorial starts the bonus round
    HelperHF::endLesson();            // closes the level's tutorial, which may still be open
    TimeoutUtil::callAfterFrames(level, HARVEST_ACTIVATE_TIME_OUT_FRAMES, [] { MegaHarvest::getInstance().startOrContinue(); });
}

void MegaHarvesterPanel::destruct() {
    PanelOnScreen = false;
    SingleDialog::destruct();
}

} // namespace hollyfen
