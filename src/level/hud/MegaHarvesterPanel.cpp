#include "level/hud/MegaHarvesterPanel.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/Dim.h"
#include "base/TimeoutUtil.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "level/BubbleMain.h"
#include "level/mechanics/MegaHarvest.h"
#include "runtime/display/Text.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"
#include "tutorial/HelperHF.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {

namespace {
constexpr double riseSeconds = 0.4, growSeconds = 0.5, fallSeconds = 0.4;
constexpr double shownTime = 1500; // milliseconds
constexpr double below = 100, fallDepth = 700;
} // namespace

void MegaHarvesterPanel::initDialog() {
    Dialog::initDialog();
    getChild<rt::Text>("tfHeroMode").setText(LangManager::get("hero_mode"));
}

void MegaHarvesterPanel::destructor() {
    if (hasInstance()) getInstance().destruct();
}

void MegaHarvesterPanel::show() {
    if (Display::isMap() || onScreen) return;
    Log::add("Show", className());
    const auto self = shared<Dialog>();
    if (!queue.empty() && queue.front() != self) {
        if (std::ranges::find(queue, self) == queue.end()) queue.push_back(self); // the queue shows it in its turn
        return;
    }
    if (queue.empty()) queue.push_back(self);
    PanelOnScreen = onScreen = true;
    if (popup && popup->visible()) popup->hide();
    sizeShadeForShowing();
    showShadow();
    layer()->add(self);
    setVisible(true);
    currentState = SHOWING;
    setStartDefaultPosAndTween();
    if (Main::instance) Main::instance->on(Main::RESIZE_RECALCULATION_COMPLETE, this, &MegaHarvesterPanel::onResize);
    setTouchable(true);
    SoundManager::playSound(MSound::START_MEGAHARVEST);
}

void MegaHarvesterPanel::setStartDefaultPosAndTween() {
    showing = true;
    const double height = dialogBounds().height;
    setPosition(centredPlace(dialogBounds()).x, Dim::guiRect.height + height + below);
    slide(std::trunc((Dim::guiRect.height - height) / 2), riseSeconds, rt::Ease::OutQuad, [this] { onShowCompleteHandler(); });
    setScale(0.9);
    setAlpha(0);
    rt::clock().tween(this, growSeconds, rt::Ease::OutBack).scale(1).alpha(1);
}

void MegaHarvesterPanel::onShowCompleteHandler() {
    currentState = SHOWED;
    showing = false;
    rt::timers().after(shownTime, this, [this] { hide(); });
    const auto tinsel = rt::make<rt::Sprite>();
    addAt(tinsel, 0);
    const rt::Point middle{dialogBounds().width / 2.4, dialogBounds().height / 1.7};
    for (const double y : {middle.y, middle.y - 50}) {
        ParticleManager::createParticles(*tinsel, ParticlesPreset::TINSEL_RIGHT, middle.x + 50, y);
        ParticleManager::createParticles(*tinsel, ParticlesPreset::TINSEL_LEFT, middle.x - 50, y);
    }
}

void MegaHarvesterPanel::hide() {
    if (hiding || disposed()) return;
    onScreen = showing = false;
    hiding = true;
    currentState = HIDING;
    addTweedShadowHide();
    Log::add("Hide", className());
    slide(std::trunc((Dim::H_S - dialogBounds().height) / 2 + fallDepth), fallSeconds, rt::Ease::InQuad,
          [this] { onHideCompleteHandler(); });
    rt::clock().tween(this, fallSeconds, rt::Ease::InQuad).alpha(0);
    setTouchable(false);
}

void MegaHarvesterPanel::onHideCompleteHandler() {
    BubbleMain* const level = BubbleMain::getInstance();
    Dialog::onHideCompleteHandler(); // frees this window
    if (!level || !level->field()) return;
    BubbleMain::megaHarvester = true;
    const auto act = [] { MegaHarvest::getInstance().act(); };
    if (HelperHF::getInstance().onHarvestMode(act)) return; // the tutorial speaks first
    HelperHF::getInstance().destroyHelper();
    TimeoutUtil::timeout(level, HARVEST_ACTIVATE_TIME_OUT_FRAMES, act);
}

void MegaHarvesterPanel::destruct() {
    if (!rebuilding()) PanelOnScreen = false;
    SingleDialog::destruct();
}

} // namespace hollyfen
