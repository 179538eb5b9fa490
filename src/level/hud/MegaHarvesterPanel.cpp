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
constexpr double startDistanceBelowScreen = 100, fallDepth = 700;
} // namespace

// Shows the panel that announces the bonus round, or lets it wait until another dialog has closed. Called when the player has met
// the targets of the level, and again when the panel has waited and can appear now.
void MegaHarvesterPanel::show() {
    const bool hasLeftLevel = Display::isMap();
    const bool hasAlreadyAppeared = onScreen() || isClosingOrClosed();
    if (hasLeftLevel || hasAlreadyAppeared) return;

    prepareToShow(); // the first time, also writes the text of the panel
    Log::add("Show", className());
    LevelState::current().on(LevelState::END, this, &MegaHarvesterPanel::destruct); // when the level ends, destroys the panel

    const bool canAppearNow = enterQueue(QueuePlace::Last); // false if the panel must wait for another dialog
    if (canAppearNow) slideIn();
}

void MegaHarvesterPanel::fillLayout() { setTextOf("tfHeroMode", LangManager::get("hero_mode")); }

void MegaHarvesterPanel::slideIn() {
    PanelOnScreen = true; // other classes read this flag; for example, the back key now does nothing
    appear();
    setTouchable(true);
    SoundManager::playSound(MSound::START_MEGAHARVEST);
}

void MegaHarvesterPanel::setStartDefaultPosAndTween() {
    const double height = dialogBounds().height;
    setPosition(centredPosition(dialogBounds()).x, Dim::guiRect.height + height + startDistanceBelowScreen);
    slide(std::trunc((Dim::guiRect.height - height) / 2), riseSeconds, rt::Ease::OutQuad, [this] { onShowCompleteHandler(); });
    setScale(0.9);
    setAlpha(0);
    rt::clock().tween(this, growSeconds, rt::Ease::OutBack).scaleTo(1).alphaTo(1);
}

// Called when the panel has slid in. Throws tinsel from the panel, and closes the panel after 1.5 seconds.
void MegaHarvesterPanel::onShowCompleteHandler() {
    Dialog::onShowCompleteHandler();
    rt::timers().afterMilliseconds(millisecondsOnScreen, this, [this] { hide(); });

    // The tinsel starts near the middle of the panel, at two heights. From there, it flies to the left and to the right.
    const auto tinsel = rt::make<rt::Sprite>();
    addAt(tinsel, 0); // behind all other parts of the panel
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

// Called when the panel has disappeared. Starts the bonus round, which the panel has announced.
void MegaHarvesterPanel::onHideCompleteHandler() {
    BubbleMain* const level = BubbleMain::getInstance();
    Dialog::onHideCompleteHandler();       // destroys this panel, so do not use its members after this line
    if (!level || !level->field()) return; // the player has left the level

    MegaHarvest::getInstance().megaHarvester = true; // from now on, MegaHarvest::isActive() returns true

    // Before the player's first bonus round, a cook explains what happens in it. When the player has closed this explanation, the
    // bonus round starts by itself.
    const bool hasOpenedExplanation = HelperHF::onHarvestMode();
    if (hasOpenedExplanation) return;

    // In all other cases, start the bonus round a moment later. First close the level's tutorial, which may still be open.
    HelperHF::endLesson();
    TimeoutUtil::callAfterFrames(level, HARVEST_ACTIVATE_TIME_OUT_FRAMES, [] { MegaHarvest::getInstance().startOrContinue(); });
}

void MegaHarvesterPanel::destruct() {
    PanelOnScreen = false;
    SingletonDialog::destruct();
}

} // namespace hollyfen
