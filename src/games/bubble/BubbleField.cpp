/*
 * Sets up and tears down the field of one level, and keeps the effects that run on it alive.
 * created() resets shared state, builds layers, suggestions and animator, connects the events and
 * starts the game last. destructor() undoes this once, whether it is called directly or through
 * dispose().
 */
#include "games/bubble/BubbleField.h"

#include "Display.h"
#include "games/bubble/BubbleAnimator.h"
#include "games/bubble/BubbleBallSelector.h"
#include "games/bubble/BubbleMain.h"
#include "games/bubble/BubbleMatch.h"
#include "games/bubble/animations/Remix/RemixGroundAnimation.h"
#include "games/bubble/animations/mushroom/MushroomInfectionAnimation.h"
#include "games/bubble/balls/BaseBall.h"
#include "games/bubble/balls/storage/cauldron/SkelCauldronFactory.h"
#include "games/bubble/mechanics/boss/BossHitManager.h"
#include "games/bubble/mechanics/sandWorm/SandWorm.h"
#include "ui/event/GuiEvent.h"
#include "ui/panels/GamePanel.h"
#include "utils/Log.h"
#include "utils/SoundManager.h"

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
    // Set before the setup below, so that code which asks for getInstance() meanwhile already
    // finds this field.
    present = this;
    BossHitManager::reset();
    BubbleMatch::clean();
    MushroomInfectionAnimation::currentInfectionsLength = 0;
    createLayers();
    suggest = std::make_unique<BubbleSuggest>(*this);
    BubbleAnimator::start(ref());
    // This signal takes the steps off the action stack, so it is connected before startGame().
    BubbleAnimator::dispatcher().on(BubbleEvent::NEXT_STEP, this, &BubbleField::execNextFunc);
    on(ADDED_TO_STAGE, this, &BubbleField::placeLayers);
    on(REMOVED_FROM_STAGE, this, &BubbleField::dispose); // it never comes back, and its timers end with it
    Display::GLOBAL_DISPATCHER().on(GuiEvent::BOOSTER_CHOOSE, this, &BubbleField::onBoosterChoose);
    startGame();
    Log::i("BubbleField  constructor complete");
}

// Once the game is finished, a search without a match no longer leads into the after-move steps;
// onAddMovesOrTime() reverses that.
void BubbleField::stopGame() {
    _gameFinished = true;
    if (suggest) suggest->stopTimer();
}

// Bought or granted: play goes on. The level hears these events after the field.
void BubbleField::onAddMovesOrTime() {
    _gameFinished = false;
    GamePanel::stopGame = false;
}

void BubbleField::hold(std::shared_ptr<rt::Dispatcher> effect) { _effects.push_back(std::move(effect)); }

void BubbleField::release(rt::Dispatcher& effect) {
    // Found by address; an effect that is not held, or was released before, is ignored.
    const auto held = std::ranges::find(_effects, &effect, &std::shared_ptr<rt::Dispatcher>::get);
    if (held == _effects.end()) return;
    rt::releaseLater(*held); // its own code may be running
    _effects.erase(held);
}

void BubbleField::destructor() {
    // The flag is raised before any teardown, so a call that comes back here on the way returns at
    // once.
    if (std::exchange(_destructed, true)) return;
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
    _layerGUI->dispose();
    for (auto& effect : _effects) rt::releaseLater(std::move(effect));
    _effects.clear();
    // The queued steps capture this field, so none may stay behind.
    _actionStack.clear();
    _animData.clear();
    _triggerBalls.clear();
    _savedRemixedBalls.clear();
    selectedBall = nullptr;
    _remixAnimation = nullptr;
    BubbleMatch::clean();
    // A newer field may have registered itself by now; only the field's own entry is cleared.
    if (present.get() == this) present = nullptr;
}

void BubbleField::dispose() {
    if (!_destructed) destructor();
    Sprite::dispose();
}

} // namespace hollyfen
