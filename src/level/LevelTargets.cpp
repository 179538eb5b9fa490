#include "level/LevelTargets.h"

#include "app/Display.h"
#include "base/GuiEvent.h"
#include "base/log/Log.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "data/GameCounters.h"
#include "data/LevelCodes.h"
#include "level/Game.h"
#include "level/animations/CollectItemAnimation.h"
#include "level/balls/ingredients/BoxBall.h"
#include "level/balls/ingredients/FlaskBall.h"
#include "level/mechanics/BossHitManager.h"
#include "level/mechanics/IngredientsManager.h"
#include "level/mechanics/MegaHarvest.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "runtime/data/Random.h"

#include <algorithm>

namespace hollyfen {

namespace {

// Maps the type of a collected piece to the quest events that are sent for it.
struct QuestRule {
    int type;
    const char* event;
    const char* eventForAnyFlask; // an additional event for flasks of any colour; null for all other pieces
};
constexpr QuestRule questRules[] = {
    {BallType::FLASK_GREEN, QuestEvent::COLLECT_FLASK_GREEN, QuestEvent::COLLECT_FLASK},
    {BallType::FLASK_RED, QuestEvent::COLLECT_FLASK_RED, QuestEvent::COLLECT_FLASK},
    {BallType::SNAIL, QuestEvent::COLLECT_SNAIL, nullptr},
    {BallType::GOO, QuestEvent::COLLECT_JELLY, nullptr},
    {BallType::PIZZA, QuestEvent::COLLECT_PIZZA, nullptr},
    {BallType::MINI_BASKET, QuestEvent::COLLECT_MINI_BASKET, nullptr},
};

QuestManager& quests() { return QuestManager::instance(); }

std::string describe(const rt::DisplayObject& object) {
    const auto* const piece = dynamic_cast<const BaseBall*>(&object);
    return piece ? piece->toString() : object.name();
}

// Called when a piece was collected. If it is a super vegetable or a bomb, counts it for the player's quests.
void trackSpecialPieceForQuests(const BaseBall& piece) {
    const int subtype = piece.getSubType();

    // Some quests count these pieces in every level, others only in won levels. So each piece is reported with two events.
    const auto track = [](const char* eventInAnyLevel, const char* eventInWonLevel) {
        quests().QueueTrackProgress(eventInAnyLevel, 1);
        quests().queueTrackProgressWinLevel(eventInWonLevel, 1);
    };

    if (BallType::isSuperType(subtype)) track(QuestEvent::FIVE_IN_LINE, QuestEvent::COLLECT_SUPER_BALL); // a super vegetable
    if (subtype == BallSubtype::L_BOMB) track(QuestEvent::L_BOMB, QuestEvent::COLLECT_L_BOMB);
    if (subtype == BallSubtype::T_BOMB) track(QuestEvent::T_BOMB, QuestEvent::COLLECT_T_BOMB);
}

void trackItemForQuests(int type, int amount) {
    quests().QueueTrackProgress(QuestEvent::ON_FIELD_ITEM, amount, type);
    GameCounters::addToCounter(GameCounters::BALL, amount, type);
}

void trackFlaskShardsForQuests(const BaseBall& shard) {
    const bool isRed = shard.type == BallType::SHIVERS_RED;
    quests().queueTrackProgressWinLevel(isRed ? QuestEvent::COLLECT_SHIVERS_RED : QuestEvent::COLLECT_SHIVERS_GREEN, 1);
    quests().queueTrackProgressWinLevel(QuestEvent::COLLECT_SHIVERS, 1);
}

// Reports the piece to the quests that count only pieces from won levels.
void trackPieceForWonLevelQuests(int type, int amount) {
    const auto rule = std::ranges::find(questRules, type, &QuestRule::type);
    if (rule == std::end(questRules)) return;
    if (type == BallType::MINI_BASKET) amount = 1; // quests ignore the extra value of a mini basket
    quests().queueTrackProgressWinLevel(rule->event, amount);
    if (rule->eventForAnyFlask) quests().queueTrackProgressWinLevel(rule->eventForAnyFlask, amount);
}

bool isOpenedBox(const BaseBall& piece) {
    const auto* const box = dynamic_cast<const BoxBall*>(&piece);
    return box && box->wasActivated();
}

} // namespace

// Returns the code of the target for which the piece counts. For example, bugs on all kinds of vegetables have the same target.
int LevelTargets::targetCodeOf(const BaseBall& piece) {
    const PieceInfo* const code = PieceInfo::find(BallPrimeType::fromComplex(piece.type, piece.getSubType()).pieceCode);
    return code ? code->levelTargetCode : piece.type;
}

// Called at the start of a level. Reads from its description which items the player must collect.
void LevelTargets::start(Game& game) {
    game_ = &game;
    isBossMode_ = game.type == Game::ON_BOSS;

    // Calculate how many items the player must collect in total, and remember which kinds of pieces they need.
    requiredItems_ = game.questRequirements;
    requiredTotal_ = 0;
    for (const RequiredItemVO& item : requiredItems_) {
        requiredTotal_ += item.requiredCount;
        addRequiredPieceType(item);
    }

    // Sort the targets into the order in which the screen shows them.
    std::ranges::stable_sort(requiredItems_, {}, &RequiredItemVO::primeType);

    // Tell the statistics that nothing has been collected yet.
    constexpr int collectedCount = 0;
    for (const RequiredItemVO& item : requiredItems_) game.updateElement(item.primeType, item.requiredCount, collectedCount);
}

// Called for each target of the level. Remembers which kind of piece the player must collect for it. For example, a bug on a
// tomato has the type "tomato" and the subtype "bug".
void LevelTargets::addRequiredPieceType(const RequiredItemVO& target) {
    if (!target.ballPrimeType) return; // the player must remove glass or an obstacle instead of collecting pieces
    const BallPrimeType& piece = *target.ballPrimeType;
    const bool isBug = piece.subtype == BallSubtype::BUG_BALL;
    if (isBug) return; // the player must collect the bug, not the tomato
    requiredTypes_.insert(piece.type);
    const bool isPlainVegetable = BallType::isBaseType(piece.type) && piece.subtype == BallSubtype::DEFAULT;
    if (isPlainVegetable) requiredVegetableTypes_.push_back(piece.type);
}

// -- Flying items

void LevelTargets::flyToCounter(rt::DisplayObject& item, const std::string& key, std::function<void()> arrived, int delay) {
    registerFlyingToCounterElement(item);
    const auto flight = makeLevelPart<CollectItemAnimation>(item.sharedPointer(), getCounterPosition(key));
    flight->on(CollectItemAnimation::COMPLETE, &item, std::move(arrived));
    flight->start(delay);
}

// Called when a collected item begins to fly to its counter or to the boss. The turn does not end until all these items have
// arrived. When the item arrives, unregisterFlyingToCounterElement() is called.
void LevelTargets::registerFlyingToCounterElement(rt::DisplayObject& item) {
    const bool isAlreadyRegistered = isFlying(item.weakRef());
    if (isAlreadyRegistered) return Log::e("Reinclusion Flying To Counter Element:", describe(item));

    flyingItems_.push_back(item.weakRef());
    std::erase(arrivedItems_, item.weakRef()); // this list is only needed for warnings in the log

    // If the item disappears during its flight, the turn must no longer wait for it.
    item.on(rt::DisplayObject::REMOVED_FROM_STAGE, this, [this, &item] { endFlightIfRemoved(item); });
}

// Called when an item has left the stage, perhaps during its flight to a counter. If the item is gone, it counts as arrived.
void LevelTargets::endFlightIfRemoved(rt::DisplayObject& item) {
    // Wait for a moment first, because an item also leaves the stage when it is moved to another layer, but then it comes back at
    // once.
    rt::timers().afterMilliseconds(0, this, [this, &item, itemRef = item.weakRef()] {
        const bool isGone = !itemRef.isAlive() || !item.isOnStage();
        if (isGone && isFlying(itemRef)) markArrived(itemRef);
    });
}

void LevelTargets::unregisterFlyingToCounterElement(rt::DisplayObject& item) {
    if (isFlying(item.weakRef())) return markArrived(item.weakRef());
    const bool hasArrivedBefore = std::ranges::count(arrivedItems_, item.weakRef()) > 0;
    Log::w(hasArrivedBefore ? "repeated removal element:" : "removal unregistered element:", describe(item));
}

bool LevelTargets::isFlying(const rt::OwnerRef& item) const { return std::ranges::count(flyingItems_, item) > 0; }

void LevelTargets::markArrived(const rt::OwnerRef& item) {
    std::erase(flyingItems_, item);
    arrivedItems_.push_back(item);
}

// -- Queries

bool LevelTargets::checkTargets() const {
    // On boss levels, only the total number of collected items counts.
    if (isBossMode_) return collectedTotal_ >= requiredTotal_;
    return std::ranges::all_of(requiredItems_, &RequiredItemVO::isMet);
}

int LevelTargets::missingCount(const std::string& key) const {
    const auto item = std::ranges::find(requiredItems_, key, &RequiredItemVO::key);
    if (isBossMode_ || item == requiredItems_.end()) return 0;
    return std::max(0, item->requiredCount - item->collectedCount);
}

bool LevelTargets::isTarget(int type) const { return checkKeyRequiredForQuest(getQuestBallKey(type)); }

bool LevelTargets::checkKeyRequiredForQuest(const std::string& key) const {
    return std::ranges::find(requiredItems_, key, &RequiredItemVO::key) != requiredItems_.end();
}

bool LevelTargets::checkPrimitiveTypeRequiredForQuest(int type) const {
    return std::ranges::find(requiredVegetableTypes_, type) != requiredVegetableTypes_.end();
}

bool LevelTargets::checkElementForExtraValue(const BaseBall& piece) const {
    return checkTypeForExtraValue(piece.type, piece.getSubType());
}

bool LevelTargets::checkTypeForExtraValue(int type, int subtype) const {
    if (subtype == BallSubtype::CHERRY_BOMB || subtype == BallSubtype::BUG_BALL) return false;
    return PieceInfo::hasTrait(type, PieceInfo::CAN_COUNT_MULTIPLE_TIMES) && isTarget(type);
}

bool LevelTargets::hasAnyQuestVegetableIncomplete() const {
    return std::ranges::any_of(requiredItems_, [](const RequiredItemVO& item) {
        return item.ballPrimeType && BallType::isBaseType(item.ballPrimeType->type) && !item.isMet();
    });
}

bool LevelTargets::isQuestElementTypeComplete(int type) const {
    return std::ranges::none_of(requiredItems_, [type](const RequiredItemVO& item) {
        return item.ballPrimeType && item.ballPrimeType->type == type && !item.isMet();
    });
}

int LevelTargets::getRandomTransformColorForGreenFlask() const {
    if (requiredVegetableTypes_.empty()) return game_->getRandomBaseTypeFromEnabled();
    return requiredVegetableTypes_[std::size_t(rt::gameplayRandom().integerBelow(int(requiredVegetableTypes_.size())))];
}

// -- Counting

// Counts a collected piece for the level's targets. The functions called "track..." count it for the player's quests.
void LevelTargets::addCollectedItem(BaseBall& piece) {
    const bool isBrokenFlask = piece.isShivers(); // "shivers" are the shards of a flask
    if (isBrokenFlask) return onShardsCollected(piece);
    const bool isBonusRound = MegaHarvest::isActive(); // in this round, the game itself creates the special pieces
    if (!isBonusRound) trackSpecialPieceForQuests(piece);
    const int type = targetCodeOf(piece);
    if (isTarget(type)) addCollectedTarget(piece, type);
}

// Counts the flask only for the player's quests. For the level's targets, it was already counted when it broke.
void LevelTargets::onShardsCollected(BaseBall& shards) {
    trackFlaskShardsForQuests(shards);
    unregisterFlyingToCounterElement(shards); // the turn no longer waits for the shards
}

// Called when a collected piece has arrived at its counter. Counts the piece for the target of the level, and for the player's
// quests. `type`: code of the target.
void LevelTargets::addCollectedTarget(BaseBall& piece, int type) {
    const bool isBonusRound = MegaHarvest::isActive(); // in this round, the game itself creates and collects pieces
    const int amount = 1 + piece.extraValueTotal();    // a piece with an extra value counts as several pieces

    // Add the piece to the counter of its target. A box was already added when it opened.
    const std::string target = getQuestBallKey(type);
    if (!isOpenedBox(piece)) addCollectedCount(target, amount);
    unregisterFlyingToCounterElement(piece); // the turn no longer waits for this piece

    trackCollectedPieceForQuests(piece, type, amount);            // for quests that count every piece, even in a lost level
    if (!isBonusRound) trackPieceForWonLevelQuests(type, amount); // for quests that only count won levels
}

void LevelTargets::trackCollectedPieceForQuests(const BaseBall& piece, int type, int amount) {
    if (piece.isCherryBomb())
        quests().QueueTrackProgress(QuestEvent::ON_FIELD_CHERRY, amount);
    else
        trackItemForQuests(type, amount);
}

void LevelTargets::addCollectedBug() {
    addCollectedCount(getQuestBallKey(BallType::BUG_PEPPER), 1);
    trackItemForQuests(BallType::BUG_PEPPER, 1);
}

void LevelTargets::addCollectedIngredient(BaseBall& piece) {
    Log::add("Add collected ingredient :", piece.toString());
    addCollectedCount(getQuestBallKey(piece.type), 1);
    unregisterFlyingToCounterElement(piece);
    trackItemForQuests(piece.type, 1);
}

// Called when a removed flower, cloud or glass has arrived at its counter. Counts it for the target of the level, and for the
// player's quests. `view`: the flying picture. `code`: what was removed, see ObstacleToRemove.
void LevelTargets::addCollectedFlower(rt::DisplayObject& view, int code) {
    addCollectedCount(getQuestCellKey(code), 1);
    unregisterFlyingToCounterElement(view); // the turn no longer waits for the picture

    // Quests count ordinary flowers even if the player loses the level.
    if (code == ObstacleToRemove::FLOWER) quests().QueueTrackProgress(QuestEvent::FLOWER, 1, code);

    // Quests count the following items only if the player wins the level.
    if (code == ObstacleToRemove::FLOWER_RED) quests().queueTrackProgressWinLevel(QuestEvent::COLLECT_RED_FLOWER, 1);
    if (code == ObstacleToRemove::CLOUD) quests().queueTrackProgressWinLevel(QuestEvent::COLLECT_CLOUD, 1);
    if (code == ObstacleToRemove::GLASS) quests().queueTrackProgressWinLevel(QuestEvent::COLLECT_GLASS, 1);
}

void LevelTargets::addCollectedSwamp(rt::DisplayObject& view) { addCollectedObstacle(view, ObstacleToRemove::SWAMP); }
void LevelTargets::addCollectedWeb(rt::DisplayObject& view) { addCollectedObstacle(view, ObstacleToRemove::WEB); }

void LevelTargets::addCollectedObstacle(rt::DisplayObject& view, int target) {
    if (isBossMode_) SoundManager::playSound(MSound::ZHELTOK_HIT);
    addCollectedCount(getQuestCellKey(target), 1);
    unregisterFlyingToCounterElement(view);
}

// Counts a special piece that has exploded, a flask that has broken or a box that has opened.
void LevelTargets::addCollectedSuperItem(const BaseBall& piece) {
    if (piece.isFlask() || piece.isBox()) {
        IngredientsManager* const supply = game_->getIngredientsManager(); // null if no ingredients fall during this level
        if (supply) supply->addIngredientCollected(piece.type);
    }
    if (const auto* const flask = dynamic_cast<const FlaskBall*>(&piece)) return addCollectedShivers(*flask);
    addCollectedCount(getQuestBallKey(BallPrimeType::fromComplex(piece.type, piece.getSubType()).pieceCode), 1);
}

// Counts the shards of a broken flask ("shivers") as one collected item.
void LevelTargets::addCollectedShivers(const FlaskBall& flask) { addCollectedCount(getQuestBallKey(flask.shiversType()), 1); }

// Called when the player has collected something. If it is a target of the level, adds `amount` to its counter. `key`: name of
// the target, for example "c51" for glass.
void LevelTargets::addCollectedCount(const std::string& key, int amount) {
    const auto item = std::ranges::find(requiredItems_, key, &RequiredItemVO::key);
    if (item == requiredItems_.end()) return;           // this is not a target
    if (isBossMode_) amount += Game::extraDamageToBoss; // the player can choose extra damage before a boss level

    // Count the items, and update the score. The score depends on the number of collected items.
    const bool wereTargetsMetBefore = checkTargets();
    item->collectedCount += amount;
    collectedTotal_ += amount;
    updateScore();
    game_->updateElement(item->primeType, item->requiredCount, item->collectedCount); // for the statistics

    // In a boss level, each collected item hits the boss. Tell him, because he punishes a move without a hit.
    if (isBossMode_) {
        constexpr bool wasHit = true;
        BossHitManager::hitOnBoss(wasHit);
    }

    // Show the new number on the screen.
    if (view_) view_->showCount(*item);

    // If the player has just met the last target, tell the level.
    if (!wereTargetsMetBefore && checkTargets() && onTargetsMet) onTargetsMet();
}

void LevelTargets::addingScore(int points) {
    bonusScore_ += points;
    updateScore();
}

void LevelTargets::updateScore() {
    const double collectedPercent = requiredTotal_ != 0 ? collectedTotal_ * 100.0 / requiredTotal_ : 0;
    game_->score = int(collectedPercent + bonusScore_);
    Display::dispEvent(GuiEvent::UPDATE_SCORE);
}

} // namespace hollyfen
