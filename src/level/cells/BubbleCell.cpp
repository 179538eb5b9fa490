#include "level/cells/BubbleCell.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "base/log/Log.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "data/LevelCodes.h"
#include "level/BubbleLog.h"
#include "level/LevelPictures.h"
#include "level/LevelTargets.h"
#include "level/animations/CloudUpdateAnimation.h"
#include "level/balls/BallImage.h"
#include "level/balls/BaseBall.h"
#include "level/balls/creatures/CherryBombBall.h"
#include "level/cells/BubbleCellBackground.h"
#include "level/cells/SpiderWebCell.h"
#include "level/cells/SwampCell.h"
#include "level/field/BubbleAnimator.h"
#include "level/field/BubbleField.h"
#include "level/mechanics/BossHitManager.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "runtime/anim/Timers.h"
#include "toolkit/particles/ParticleManager.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace hollyfen {

namespace {

constexpr int thawBonus = 3;
constexpr int thawReportDelay = 100; // milliseconds from the call of meltSnow() to onMeltSnowCompleteCallback

// The sound that is played when a hit changes an overlay to its next stage.
struct HitSound {
    int overlay;
    const char* sound;
};
constexpr HitSound hitSounds[] = {
    {CellType::FLOWER_1, MSound::UPGRADE_STONE},         {CellType::FLOWER_2, MSound::UPGRADE_STONE},
    {CellType::FLOWER_RED_1, MSound::UPGRADE_STONE},     {CellType::FLOWER_RED_2, MSound::UPGRADE_STONE},
    {CellType::FLOWER_RED_3, MSound::UPGRADE_STONE},     {CellType::LEAVES_1, MSound::UPGRADE_LEAVES},
    {CellType::LEAVES_2, MSound::UPGRADE_LEAVES},        {CellType::MUSHROOM_1, MSound::UPGRADE_MUSHROOM},
    {CellType::MUSHROOM_2, MSound::UPGRADE_MUSHROOM_V2}, {CellType::MUSHROOM_3, MSound::UPGRADE_MUSHROOM_V3},
    {CellType::MUSHROOM_4, MSound::MUSHROOM_INFECTION},
};

// The image that flies to the counter of a level target when an overlay or glass has been cleared.
struct CollectedImage {
    int target;
    const char* atlas;
    const char* picture;
    const char* sound;
};
constexpr CollectedImage collectedImages[] = {
    {CellTarget::FLOWER, Root3dAsset::ATLAS_CRYSTALS_MAIN, "flower_3_idle", MSound::DESTROY_STONE},
    {CellTarget::FLOWER_RED, Root3dAsset::ATLAS_CRYSTALS_MAIN, "flowerRed_4_idle", MSound::DESTROY_STONE},
    {CellTarget::CLOUD, Root3dAsset::ATLAS_CLOUD, "tucha_00_cloud_3", MSound::DESTROY_CLOUD},
    {CellTarget::GLASS, Root3dAsset::ATLAS_CRYSTALS_MAIN, "glass_4/glass_40", MSound::DESTROY_GLASS},
};

// If a cell gets one of these overlays, the piece in the cell is removed.
constexpr int pieceRemovingOverlays[] = {CellType::MUSHROOM_1,   CellType::FLOWER_1, CellType::FLOWER_3, CellType::FLOWER_RED_1,
                                         CellType::FLOWER_RED_4, CellType::CLOUD_1,  CellType::CLOUD_3};

bool isLevelTarget(int code) { return levelTargets().checkKeyRequiredForQuest(LevelTargets::getQuestCellKey(code)); }

// If the overlay is a target of the level, takes its image out of the view and lets the image fly to the target's counter.
template <class Overlay>
void collectOverlay(BubbleCellBackground& view, int target) {
    const auto overlay = std::dynamic_pointer_cast<Overlay>(view.cellForeground);
    if (!overlay || !isLevelTarget(target)) return;
    view.cellForeground = nullptr;
    overlay->collect();
}

CherryBombBall* cherryBombIn(const BallPtr& ball) { return dynamic_cast<CherryBombBall*>(ball.get()); }

} // namespace

void BubbleCell::setBall(BallPtr ball) {
    ball_ = std::move(ball);
    if (ball_ && isSwamp() && ball_->isOfBaseType()) ball_->setVisible(false); // the swamp's reeds hide the piece
}

// Snow puts out the fuse of a cherry bomb. When all snow has melted, the fuse burns again.
void BubbleCell::setSnowLevel(int level) {
    if (level == snowLevel_) return;
    CherryBombBall* const bomb = cherryBombIn(ball_);
    if (snowLevel_ == 0 && bomb) bomb->extinguish();
    snowLevel_ = level;
    if (snowLevel_ == 0) {
        giveThawBonus();
        if (bomb) bomb->ignite();
    }
    updateView();
}

// After the snow on a piece has melted, the piece counts as several pieces if it is a target of the level.
void BubbleCell::giveThawBonus() {
    if (!ball_ || isImmuneToExtraBonus()) return;
    if (levelTargets().checkElementForExtraValue(*ball_)) ball_->setExtraValuePermanent(ball_->extraValuePermanent() + thawBonus);
}

BubbleCellBackground* BubbleCell::cellView() const {
    BubbleField* field = BubbleField::getInstance();
    return field ? field->getCellBackground(*this) : nullptr;
}

bool BubbleCell::isGlass() const { return GroundCode::find(ground_)->glassStage != 0; }

bool BubbleCell::isEnabledForMove() const {
    if (!ball_ || !ball_->isMovable()) return false; // for example, snails cannot be moved
    const bool isBallHeld = isAntiMove();            // by leaves, swamp, snow or a web
    const bool hasObstacle = isBlocked() || isCloud();
    return !isBallHeld && !hasObstacle;
}

bool BubbleCell::isVulnerableToSwamp(const BubbleCell& cell) {
    const BallPtr& ball = cell.ball();
    return ball && cell.isOpened() && cell.isBlank() && !ball->isBug() &&
           (ball->isPrimitive() || ball->isWorm() || ball->isMiniBasket() || ball->isBox());
}

bool BubbleCell::isVulnerableToBossShot(const BubbleCell& cell) {
    const BallPtr& ball = cell.ball();
    return ball && cell.isClean() && (ball->isOfBaseType() || ball->isWorm()) && !ball->isCherryBomb() && !ball->isBug();
}

bool BubbleCell::isVulnerableToMushroom(const BubbleCell& cell) {
    return cell.ball() && cell.isOpened() && cell.isBlank() && cell.ball()->isPrimitive();
}

bool BubbleCell::isVulnerableToSuperPepper(const BubbleCell& cell) {
    return cell.ball() && cell.ball()->isPrimitive() && !cell.ball()->affectedByCatBooster && !cell.isFrozen();
}

bool BubbleCell::isVulnerableToBugSpawn(const BubbleCell& cell) {
    const BallPtr& ball = cell.ball();
    return ball && ball->isOfBaseType() && !ball->isBug() && !ball->isCherryBomb() && !ball->affectedByCatBooster &&
           !ball->affectedBySuperPower && !cell.isFrozen() && !cell.isCloud() && !cell.isReserved;
}

bool BubbleCell::isVulnerableToBugMove(const BubbleCell& cell) {
    const BallPtr& ball = cell.ball();
    if (!ball || ball->affectedByCatBooster || ball->affectedBySuperPower) return false;
    const bool canChangePlacesWithBug = (ball->isOfBaseType() && !ball->isBug()) || ball->isWorm();
    return canChangePlacesWithBug && !cell.isFrozen() && !cell.isSpiderWeb() && !cell.isCloud() && !cell.isReserved;
}

bool BubbleCell::isVulnerableToDarkMagic(const BubbleCell& cell) { return isVulnerableToLightMagic(cell) && !cell.isSpiderWeb(); }

bool BubbleCell::isVulnerableToLightMagic(const BubbleCell& cell) {
    const BallPtr& ball = cell.ball();
    return ball && ball->isPrimitive() && !ball->affectedBySuperPower && !cell.isFrozen() && !cell.isCloud();
}

bool BubbleCell::isVulnerableToSnowball(const BubbleCell& cell) {
    if (cell.isSnowCovered()) return false;
    if (cell.isMushroom() || cell.isSwamp()) return true;
    const BallPtr& ball = cell.ball();
    return ball && !cell.isFrozen() &&
           (ball->isPrimitive() || ball->isCherryBomb() || ball->isMiniBasket() || ball->isFlask() || ball->isBox() ||
            ball->isBug());
}

bool BubbleCell::isVulnerableToSpiderWeb(const BubbleCell& cell) {
    return cell.ball() && cell.isClean() && !cell.isReserved && (cell.ball()->isOfBaseType() || cell.ball()->isWorm());
}

bool BubbleCell::isVulnerableToCauldronPotion(const BubbleCell& cell) {
    const BallPtr& ball = cell.ball();
    return ball && cell.isClean() && (ball->isPrimitive() || ball->isCherryBomb() || ball->isBug());
}

void BubbleCell::changeGroundType(int code) {
    ground_ = code;
    if (BubbleField* field = BubbleField::getInstance())
        field->dispatcher.dispatch(BubbleEvent(BubbleEvent::REDRAW_GROUND, *this));
}

void BubbleCell::updateGroundType() {
    const GroundCode& ground = *GroundCode::find(ground_);
    if (!ground.glassStage) return;
    if (isGlassFull() && isLevelTarget(ground.targetCode)) collectItem(ground.targetCode);
    changeGroundType(ground.nextCode);
}

void BubbleCell::changeCellType(int code) {
    overlay_ = code;
    const bool removesPiece = std::ranges::find(pieceRemovingOverlays, code) != std::end(pieceRemovingOverlays);
    if (removesPiece) clearFromBall();
    const bool swampHidesPiece = isSwamp() && ball_ && (ball_->isOfBaseType() || ball_->isBox());
    if (swampHidesPiece) ball_->setVisible(false);
    updateView();
}

void BubbleCell::updateView() {
    if (BubbleField* field = BubbleField::getInstance()) field->dispatcher.dispatch(BubbleEvent(BubbleEvent::REDRAW_CELL, *this));
}

// Despite its name, damages the overlay by one hit. The overlay then changes to its next stage, or disappears after its last
// stage.
void BubbleCell::upgradeCellType() {
    if (isFlower()) raiseDust();
    const OverlayCode& overlay = *OverlayCode::find(overlay_); // never null, because the table also contains BLANK
    // Most stages only play a sound when they are hit. `hitSounds` contains all these stages, and the switch handles the others.
    const auto hitSound = std::ranges::find(hitSounds, overlay_, &HitSound::overlay);
    if (hitSound != std::end(hitSounds)) {
        SoundManager::addPostSound(hitSound->sound);
        return changeCellType(overlay.nextCode);
    }
    switch (overlay_) {
    case CellType::FLOWER_3: // the last stages of the two kinds of flowers
    case CellType::FLOWER_RED_4:
        // Only in levels without a boss, the flower flies to the counter of its target.
        if (isLevelTarget(overlay.targetCode) && !BossHitManager::isBossMode()) collectItem(overlay.targetCode);
        return changeCellType(CellType::BLANK);
    case CellType::LEAVES_3:
        SoundManager::addPostSound(MSound::UPGRADE_LEAVES);
        QuestManager::instance().QueueTrackProgress(QuestEvent::COLLECT_BLOCKED_LEAVES, 1);
        return changeCellType(CellType::BLANK);
    case CellType::SWAMP: return clearSwamp();
    case CellType::SWAMP_GENERATOR:
        SoundManager::addPostSound(MSound::SWAMP_REMOVE);
        QuestManager::instance().QueueTrackProgress(QuestEvent::DESTROY_REEDS, 1);
        return changeCellType(CellType::BLANK);
    case CellType::SPIDER_WEB: return clearWeb();
    case CellType::CLOUD_1:
    case CellType::CLOUD_2:
        playCloudChange(overlay_);
        SoundManager::addPostSound(MSound::UPDATE_CLOUD);
        return changeCellType(overlay.nextCode);
    case CellType::CLOUD_3: return collectCloud();
    default: return; // the cell has no overlay, or its overlay cannot be damaged
    }
}

void BubbleCell::clearSwamp() {
    BubbleLog::write("event {}", BubbleEvent::SWAMP_DESTROYED);
    BubbleAnimator::dispatchBubbleEvent(BubbleEvent::SWAMP_DESTROYED);
    SoundManager::addPostSound(MSound::SWAMP_REMOVE);
    QuestManager::instance().QueueTrackProgress(QuestEvent::DESTROY_REEDS, 1);
    if (BubbleCellBackground* view = cellView()) collectOverlay<SwampCell>(*view, CellTarget::SWAMP);
    changeCellType(CellType::BLANK);
    if (ball_) ball_->setVisible(true); // the swamp has hidden the piece
}

void BubbleCell::clearWeb() {
    BubbleCellBackground* view = cellView();
    if (!view) return; // only before the field has drawn its cells
    SoundManager::addPostSound(MSound::SWAMP_REMOVE);
    QuestManager::instance().queueTrackProgressWinLevel(QuestEvent::COLLECT_SPIDERWEB, 1);
    collectOverlay<SpiderWebCell>(*view, CellTarget::WEB);
    changeCellType(CellType::BLANK);
    if (ball_) ball_->setVisible(true);
}

void BubbleCell::raiseDust() {
    const rt::Point centre = getCenterPoint();
    rt::Sprite& ground = BubbleField::getInstance()->layerGround();
    // The dust is created twice, so that the cloud is denser.
    for (const char* preset : {"SandWormCreepingDust", "SandWormCreepingDust", "SandWormCreepingSoil"})
        ParticleManager::createParticles(ground, preset, centre.x, centre.y);
}

void BubbleCell::collectCloud(int stage) {
    if (isLevelTarget(CellTarget::CLOUD)) collectItem(CellTarget::CLOUD);
    playCloudChange(stage);
    changeCellType(CellType::BLANK);
}

// Lets the picture of the cloud's old stage grow and fade in front of the new picture.
void BubbleCell::playCloudChange(int stage) {
    BubbleCellBackground* view = cellView();
    if (!view || !view->parent()) return;
    CloudUpdateAnimation animation;
    view->parent()->add(animation.container); // disposes itself when the cloud has faded
    animation.StartCloudUpdateAnimation(stage, getZeroPoint().x, getZeroPoint().y);
}

// Lets a picture of the removed obstacle or glass fly to the counter of its target. `code`: see CellTarget.
void BubbleCell::collectItem(int code) {
    const CollectedImage& image = *std::ranges::find(collectedImages, code, &CollectedImage::target);
    SoundManager::addPostSound(image.sound);
    BubbleField* field = BubbleField::getInstance();
    const auto picture = rt::make<rt::Picture>(textureOf(image.atlas, image.picture));
    picture->setPivot(picture->localBounds().centre().x, picture->localBounds().centre().y);
    picture->setScale(1 / BallImage::TEXTURE_SCALE_ATLAS_MAIN);
    picture->setPosition(getCenterPoint().x, getCenterPoint().y);
    field->add(picture);
    const auto onArrival = [picture = picture.get(), code] {
        levelTargets().addCollectedFlower(*picture, code); // despite its name, also counts clouds and glass
    };
    levelTargets().flyToCounter(*picture, LevelTargets::getQuestCellKey(code), onArrival);
}

// Collects the cell's piece, and removes its snow and web. Returns true if a piece has been collected immediately.
bool BubbleCell::collectElement(int delay) {
    if (isMushroom()) { // the mushroom has replaced the piece
        Log::w("BubbleAnimator has collect Mushroom. Don't let him do it!!!");
        reportCollected(); // lets the turn continue, which waits for the missing piece
        return false;
    }
    if (delay > 0) {
        collectElementLater(delay);
        return false;
    }
    if (isSnowCovered()) setSnowLevel(0);
    if (isSpiderWeb()) destroySpiderWeb();
    if (!ball_) return false;
    const BallPtr piece = std::exchange(ball_, nullptr);
    piece->collect();
    return true;
}

// The turn waits until the piece reports that it has been collected. If the piece disappears during the delay, the cell sends
// this report instead.
void BubbleCell::collectElementLater(int delay) {
    rt::timers().afterMilliseconds(delay, this, [this] {
        const bool hasPieceDisappeared = !ball_ && !isMushroom(); // for a mushroom, collectElement() sends the report
        if (hasPieceDisappeared) reportCollected();
        collectElement();
    });
}

void BubbleCell::reportCollected() {
    BubbleAnimator::dispatcher().dispatch(BubbleActionCompleteEvent(BubbleField::getInstance()->ref(), pos(), ball_,
                                                                    BubbleAction::COLLECT, "collectElement : " + toString()));
}

void BubbleCell::upgradeElement() {
    if (!ball_) return;
    const bool isLastHit = ball_->hasHitPoints() && ball_->hitPoints() <= 1;
    ball_->weaken();
    if (isLastHit) collectElement();
}

void BubbleCell::applySnowball(int level) {
    setSnowLevel(level);
    if (level <= 0 || !ball_ || ball_->extraValue() == 0) return;
    // Make the extra value permanent. Otherwise, the frozen piece would lose it when the player makes the next match.
    ball_->setExtraValuePermanent(ball_->extraValuePermanent() + ball_->extraValue());
    ball_->setExtraValue(0);
}

void BubbleCell::meltSnow() {
    setSnowLevel(std::max(0, snowLevel_ - 1));
    rt::timers().afterMilliseconds(thawReportDelay, this, [this] {
        if (const auto callback = std::exchange(onMeltSnowCompleteCallback, nullptr)) callback();
    });
}

void BubbleCell::clearFromBall() {
    if (!ball_) return;
    ball_->removeFromParent();
    ball_ = nullptr;
}

BubbleCell BubbleCell::copy() const {
    BubbleCell cell = *this;
    cell.onMeltSnowCompleteCallback = nullptr; // only the real cell may continue the turn
    return cell;
}

std::string BubbleCell::toString() const {
    return fmt::format("{{[{},{}]:{}_{}_{}:{}}}", x, y, ground_, overlay_, keyType, ball_ ? ball_->toString() : "null");
}

} // namespace hollyfen
