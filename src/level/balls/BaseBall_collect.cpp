#include "base/sound/SoundManager.h"
#include "level/BubbleMain.h"
#include "level/LevelTargets.h"
#include "level/animations/CollectItemAnimation.h"
#include "level/animations/DestroyItemAnimation.h"
#include "level/balls/BallImage.h"
#include "level/balls/BaseBall.h"
#include "level/balls/ExtraValueCounter.h"
#include "level/field/BubbleField.h"
#include "level/hud/GamePanel.h"
#include "runtime/anim/Clock.h"
#include "server/services/GP.h"

// How a piece leaves the field: it flies to the counter of a target, or shrinks in its cell.
namespace hollyfen {

namespace {

constexpr int delayAfterCollect = 200, delayAfterElimination = 100; // milliseconds
constexpr int badgeFlightDelay = 300;
constexpr double badgeGrowSeconds = 0.3, badgeScale = 1.5;

// Shrinks the piece, then calls `atEnd`. If the piece is disposed first, `atEnd` is not called.
void shrink(BaseBall& piece, std::function<void()> atEnd) {
    const auto animation = makeLevelPart<DestroyItemAnimation>(piece.sharedPointer());
    animation->on(DestroyItemAnimation::COMPLETE, &piece, std::move(atEnd));
    animation->start(int(piece.collectDelay));
}

} // namespace

void BaseBall::collect() {
    finalizeBaseBallCollect(); // despite its name, only starts the animation with which the piece leaves the field
    trackGPQuests();           // counts the piece for the quests of the device's game services
    // The turn does not wait for the animation. It continues when finalizeBubbleAction() reports that the piece is collected.
    rt::timers().afterMilliseconds(delayAfterCollect, BubbleField::getInstance(),
                                   [self = sharedPointer<BaseBall>()] { self->finalizeBubbleAction(BubbleAction::COLLECT); });
}

// Called when the player has collected the piece, for example by a match. If the piece is a target of the level, it flies to the
// target's counter, and is counted there. Any other piece shrinks in its cell.
void BaseBall::finalizeBaseBallCollect() {
    const int targetCode = LevelTargets::targetCodeOf(*this);
    const bool isTarget = levelTargets().isTarget(targetCode);
    const bool isDisplayed = parent() != nullptr; // otherwise, the piece cannot fly
    if (isTarget && isDisplayed) return flyToTargetCounter(targetCode);
    playDestroy(); // lets the piece shrink

    // Also count the piece for the player's quests, which run over several levels. A flying piece is counted for them when it
    // arrives.
    const int amount = 1 + extraValueTotal(); // a piece with an extra value counts as several pieces
    LevelTargets::trackCollectedPieceForQuests(*this, targetCode, amount);
}

// Called when the player has collected a piece that is a target of the level. Lets the piece fly to the counter of this target.
// `targetCode`: the code of the target.
void BaseBall::flyToTargetCounter(int targetCode) {
    cleanAura(); // removes the glow of a bomb or super vegetable

    // Move the piece to the top layer, so that it flies in front of everything else. This layer has the same origin as the field,
    // so the piece keeps its coordinates.
    rt::Sprite& top = BubbleField::getInstance()->layerTop();
    if (parent() != &top) top.add(sharedPointer());

    // Start the flight after `collectDelay` milliseconds. When the piece arrives, onCollectCompleteHandler() counts and removes
    // it.
    const auto onArrival = [this] { onCollectCompleteHandler(); };
    levelTargets().flyToCounter(*this, LevelTargets::getQuestBallKey(targetCode), onArrival, int(collectDelay));

    // In a level with a time limit, a piece with an extra value also gives the player extra seconds.
    const bool givesExtraTime = extraValueTotal() > 0 && BubbleMain::getInstance()->isAvailableForExtraTime();
    if (givesExtraTime) collectExtraTime();
}

void BaseBall::playEliminate() {
    shrink(*this, [this] { onDestroyCompleteHandler(); });
}
void BaseBall::playDestroy() {
    shrink(*this, [this] { onCollectCompleteHandler(); });
}

// Only reports that the ingredient has been collected. It leaves the field by itself, see IngredientBall::finishFalling().
void BaseBall::hideIngridentOnBottom() {
    rt::timers().afterMilliseconds(delayAfterElimination, BubbleField::getInstance(),
                                   [self = sharedPointer<BaseBall>()] { self->finalizeBubbleAction(BubbleAction::COLLECT); });
}

// Called when the piece has arrived at its counter, or has disappeared in its cell.
void BaseBall::onCollectCompleteHandler() {
    LevelTargets& targets = levelTargets();
    const std::string targetKey = LevelTargets::getQuestBallKey(LevelTargets::targetCodeOf(*this));
    const bool hitsBoss = targets.isBossMode() && targets.checkKeyRequiredForQuest(targetKey);
    if (hitsBoss) SoundManager::playSound(MSound::ZHELTOK_HIT);
    targets.addCollectedItem(*this);
    remove();
}

void BaseBall::onDestroyCompleteHandler() { remove(); }

void BaseBall::remove() {
    if (currentImage) currentImage->destroy();
    rt::clock().removeTweens(this);
    dispose();
}

// Called in a level with a time limit when the player has collected a piece with an extra value. A badge on the piece shows this
// value, for example "+3". The player then gets 3 extra seconds. To show this, a copy of the badge flies to the clock.
void BaseBall::collectExtraTime() {
    updateExtraValueView(); // creates the piece's badge if it does not exist yet

    // Create the copy in front of the badge. The copy is brighter, and grows.
    const auto copy = rt::make<ExtraValueCounter>();
    copy->setValue(extraValueTotal());
    const rt::Point place = localToOther(extraValueBadge_->position(), *parent());
    copy->setPosition(place.x, place.y);
    copy->setBlend(rt::Blend::Screen);
    parent()->add(copy);
    rt::clock().tween(copy.get(), badgeGrowSeconds, rt::Ease::OutQuad).scaleTo(badgeScale);

    // Let the copy fly to the clock. It starts a moment after the piece, which flies away after `collectDelay` milliseconds.
    const rt::Point clockPosition = GamePanel::instance ? GamePanel::instance->getClockPosition() : rt::Point();
    const auto flight = makeLevelPart<CollectItemAnimation>(copy, clockPosition); // ends if the player leaves the level
    flight->start(int(collectDelay) + badgeFlightDelay);

    // When the copy arrives, the player gets the extra seconds. The level must not end before that.
    BubbleField::getInstance()->addPendingWork(*flight);
    flight->on(CollectItemAnimation::COMPLETE, BubbleField::getInstance(),
               [copy] { BubbleMain::getInstance()->addExtraTime(copy->value()); });
}

// Counts the piece for the quests of the device's game services ("GP"). These are not the quests of the game itself.
void BaseBall::trackGPQuests() {
    const int amount = 1 + extraValueTotal();
    if (type == BallType::AUBERGINE) GP::incrementQuestData(GP::AUBERGINE_QUEST, amount);
    if (isOfBaseType()) GP::incrementQuestData(GP::VEGETABLES_QUEST, amount);
    if (BallType::isSuperType(subtype_)) GP::incrementQuestData(GP::SUPERBOMB_QUEST, amount);
    if (subtype_ == L_BOMB) GP::incrementQuestData(GP::LBOMB_QUEST, amount);
    if (subtype_ == T_BOMB) GP::incrementQuestData(GP::TBOMB_QUEST, amount);
}

} // namespace hollyfen
