#include "level/field/BubbleField.h"

#include "app/Display.h"
#include "base/GuiEvent.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "level/BubbleMain.h"
#include "level/animations/MushroomInfectionAnimation.h"
#include "level/animations/RemixGroundAnimation.h"
#include "level/balls/BaseBall.h"
#include "level/balls/storages/SkelCauldronFactory.h"
#include "level/field/BubbleAnimator.h"
#include "level/field/BubbleBallSelector.h"
#include "level/field/BubbleMatch.h"
#include "level/hud/GamePanel.h"
#include "level/mechanics/BossHitManager.h"
#include "level/mechanics/SandWorm.h"

#include <algorithm>

namespace hollyfen {

namespace {
rt::Weak<BubbleField> present;
}

BubbleField* BubbleField::getInstance() { return present.get(); }

BubbleField::BubbleField(Game& gameData) : gameData(gameData) {}
BubbleField::~BubbleField() = default;

void BubbleField::created() {
    Log::i("######### Created BubbleField intance initialize method, game data level:", gameData.level);
    present = this;
    BossHitManager::reset();
    BubbleMatch::clean();
    MushroomInfectionAnimation::currentInfectionsLength = 0;
    createLayers();
    suggest = std::make_unique<BubbleSuggest>(*this);
    BubbleAnimator::start(ref());
    BubbleAnimator::dispatcher().on(BubbleEvent::NEXT_STEP, this, &BubbleField::execNextFunc);
    on(ADDED_TO_STAGE, this, &BubbleField::placeLayers);
    on(REMOVED_FROM_STAGE, this, &BubbleField::dispose); // it never comes back, and its timers end with it
    Display::GLOBAL_DISPATCHER().on(GuiEvent::BOOSTER_CHOOSE, this, &BubbleField::onBoosterChoose);
    startGame();
    Log::i("BubbleField  constructor complete");
}

void BubbleField::stopGame() {
    gameFinished_ = true;
    if (suggest) suggest->stopTimer();
}

// Bought or granted: play goes on. The level hears these events after the field.
void BubbleField::onAddMovesOrTime() {
    gameFinished_ = false;
    GamePanel::stopGame = false;
}

void BubbleField::hold(std::shared_ptr<rt::Dispatcher> effect) { effects_.push_back(std::move(effect)); }

void BubbleField::release(rt::Dispatcher& effect) {
    const auto held = std::ranges::find(effects_, &effect, &std::shared_ptr<rt::Dispatcher>::get);
    if (held == effects_.end()) return;
    rt::releaseLater(*held); // its own code may be running
    effects_.erase(held);
}

void BubbleField::destructor() {
    if (std::exchange(destructed_, true)) return;
    BubbleBallSelector::setInstance(nullptr);
    SoundManager::stopAllAmbientSounds();
    off(FRAME);
    BubbleAnimator::dispatcher().off(BubbleEvent::NEXT_STEP, this);
    Display::GLOBAL_DISPATCHER().off(GuiEvent::BOOSTER_CHOOSE, this);
    dispatcher.offAll();
    if (BubbleMain* level = BubbleMain::getInstance()) {
        level->dispatcher.off(BubbleEvent::ADD_MOVES, this);
        level->dispatcher.off(BubbleEvent::ADD_TIME, this);
    }
    if (SandWorm* worm = gameData.getSandWorm()) worm->destroy();
    SkelCauldronFactory::destroyInstance();
    suggest->destructor();
    BubbleAnimator::stop();
    layerGUI_->dispose();
    for (auto& effect : effects_) rt::releaseLater(std::move(effect));
    effects_.clear();
    actionStack_.clear();
    animData_.clear();
    triggerBalls_.clear();
    savedRemixedBalls_.clear();
    selectedBall = nullptr;
    remixAnimation_ = nullptr;
    BubbleMatch::clean();
    if (present.get() == this) present = nullptr;
}

void BubbleField::dispose() {
    if (!destructed_) destructor();
    Sprite::dispose();
}

} // namespace hollyfen
