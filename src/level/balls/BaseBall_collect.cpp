#include "base/sound/SoundManager.h"
#include "data/GameCounters.h"
#include "level/BubbleMain.h"
#include "level/animations/CollectItemAnimation.h"
#include "level/animations/DestroyItemAnimation.h"
#include "level/animations/Effects.h"
#include "level/balls/BallImage.h"
#include "level/balls/BaseBall.h"
#include "level/balls/ExtraValueCounter.h"
#include "level/field/BubbleField.h"
#include "level/hud/CounterPanel.h"
#include "level/hud/GamePanel.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "runtime/anim/Clock.h"
#include "server/services/GP.h"

// How a piece leaves the field: it flies to its target's counter, or shrinks where it stands.
namespace hollyfen {

namespace {

constexpr int reportDelay = 200, eliminationReportDelay = 100; // milliseconds
constexpr int extraTimeDelay = 300;
constexpr double badgeGrowth = 0.3, badgeScale = 1.5;

// Every bug counts as one kind, whatever its vegetable.
int countedAs(const BaseBall& piece) { return piece.isBug() ? BallType::BUG_PEPPER : piece.type; }

// A flight or shrinking that ends in one of the piece's own handlers. The piece may be freed first.
template <class Animation, class Handler, class... Args>
void play(BaseBall& piece, double delay, Handler atEnd, Args&&... args) {
    const auto animation = makeEffect<Animation>(piece.shared(), std::forward<Args>(args)...);
    animation->on(Animation::COMPLETE, &piece, std::move(atEnd));
    animation->start(int(delay));
}

} // namespace

void BaseBall::collect(int delay) {
    if (delay > 0) {
        rt::timers().after(delay, BubbleField::getInstance(), [self = shared<BaseBall>()] { self->collect(); });
        return;
    }
    finalizeBaseBallCollect();
}

void BaseBall::finalizeBaseBallCollect() {
    const int kind = countedAs(*this), amount = extraValueTotal() + 1;
    const std::string key = CounterPanel::getQuestBallKey(kind);
    CounterPanel* counters = CounterPanel::instance;
    if (counters && counters->checkKeyRequiredForQuest(key) && parent()) {
        cleanAura();
        CounterPanel::registerFlyingToCounterElement(*this);
        const rt::Point target = counters->getCounterPosition(key);
        rt::Sprite& top = BubbleField::getInstance()->layerTop(); // at the field's place: the coordinates stay
        if (parent() != &top) top.add(shared());
        play<CollectItemAnimation>(
            *this, collectDelay, [this] { onCollectCompleteHandler(); }, target);
        if (extraValueTotal() > 0 && BubbleMain::getInstance()->isAvailableForExtraTime()) collectExtraTime();
    } else {
        playDestroy();
        if (isCherryBomb()) {
            QuestManager::instance().QueueTrackProgress(QuestEvent::ON_FIELD_CHERRY, amount);
        } else {
            QuestManager::instance().QueueTrackProgress(QuestEvent::ON_FIELD_ITEM, amount, kind);
            GameCounters::collect(GameCounters::BALL, amount, kind);
        }
    }
    trackGPQuests();
    rt::timers().after(reportDelay, BubbleField::getInstance(),
                       [self = shared<BaseBall>()] { self->finalizeBubbleAction(BubbleAction::COLLECT); });
}

void BaseBall::playEliminate() {
    play<DestroyItemAnimation>(*this, collectDelay, [this] { onDestroyCompleteHandler(); });
}
void BaseBall::playDestroy() {
    play<DestroyItemAnimation>(*this, collectDelay, [this] { onCollectCompleteHandler(); });
}

void BaseBall::hideIngridentOnBottom() {
    rt::timers().after(eliminationReportDelay, BubbleField::getInstance(),
                       [self = shared<BaseBall>()] { self->finalizeBubbleAction(BubbleAction::COLLECT); });
}

void BaseBall::onCollectCompleteHandler() {
    if (CounterPanel* counters = CounterPanel::instance) {
        if (counters->isBossMode && counters->checkKeyRequiredForQuest(CounterPanel::getQuestBallKey(countedAs(*this))))
            SoundManager::playSound(MSound::ZHELTOK_HIT);
        counters->addCollectedItem(*this);
    }
    remove();
}

void BaseBall::onDestroyCompleteHandler() { remove(); }

void BaseBall::remove() {
    if (currentImage) currentImage->destroy();
    rt::clock().removeTweens(this);
    dispose();
}

// On timed levels a piece's extra value also counts as seconds: a copy of its badge flies to the clock.
void BaseBall::collectExtraTime() {
    if (!badge_ || !GamePanel::instance) return;
    const auto badge = rt::make<ExtraValueCounter>();
    badge->setValue(extraValueTotal());
    const rt::Point place = convert(badge_->position(), *parent());
    badge->setPosition(place.x, place.y);
    parent()->add(badge);
    const auto flight = makeEffect<CollectItemAnimation>(badge, GamePanel::instance->getClockPosition());
    flight->on(CollectItemAnimation::COMPLETE, BubbleField::getInstance(),
               [badge] { BubbleMain::getInstance()->addExtraTime(badge->value()); });
    flight->start(int(collectDelay) + extraTimeDelay);
    badge->setBlend(rt::Blend::Screen);
    rt::clock().tween(badge.get(), badgeGrowth, rt::Ease::OutQuad).scale(badgeScale);
}

void BaseBall::trackGPQuests() {
    const bool isSuperPiece =
        (subtype_ >= SUPERBOMB_PUMPKIN && subtype_ <= SUPERBOMB_AUBERGINE) || subtype_ == TIMER_BOMB_WATERMELON;
    const std::pair<bool, const char*> rules[] = {
        {type == BallType::AUBERGINE, GP::AUBERGINE_QUEST},
        {isOfBaseType(), GP::VEGETABLES_QUEST},
        {isSuperPiece, GP::SUPERBOMB_QUEST},
        {subtype_ == L_BOMB, GP::LBOMB_QUEST},
        {subtype_ == T_BOMB, GP::TBOMB_QUEST},
    };
    for (const auto& [applies, event] : rules)
        if (applies) GP::incrementQuestData(event, extraValueTotal() + 1);
}

} // namespace hollyfen
