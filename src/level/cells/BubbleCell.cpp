#include "level/cells/BubbleCell.h"

#include "assets/Root3dAsset.h"
#include "base/log/Log.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "data/LevelCodes.h"
#include "level/AtlasTextures.h"
#include "level/BubbleLog.h"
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
constexpr int delayAfterSnowMelt = 100; // milliseconds from the call of meltSnow() to onMeltSnowCompleteCallback

// The sounds of a mushroom that grows. The first sound belongs to CellType::MUSHROOM_1.
constexpr const char* mushroomSounds[] = {MSound::UPGRADE_MUSHROOM, MSound::UPGRADE_MUSHROOM_V2, MSound::UPGRADE_MUSHROOM_V3,
                                          MSound::MUSHROOM_INFECTION};

// Clearer names for the sounds and the quest event of other overlays that are hit.
constexpr const char *flowerSound = MSound::UPGRADE_STONE, *cloudSound = MSound::UPDATE_CLOUD,
                     *leafSound = MSound::UPGRADE_LEAVES, *frogSound = MSound::SWAMP_REMOVE;
constexpr const char* questEventOfFrog = QuestEvent::DESTROY_REEDS; // removed swamp counts for the same quests

// The image that flies to the counter of a level target when an overlay or glass has been cleared.
struct CollectedItemImage {
    int itemCode;
    const char* atlas;
    const char* picture;
    const char* sound;
};
constexpr CollectedItemImage collectedItemImages[] = {
    {ObstacleToRemove::FLOWER, Root3dAsset::ATLAS_CRYSTALS_MAIN, "flower_3_idle", MSound::DESTROY_STONE},
    {ObstacleToRemove::FLOWER_RED, Root3dAsset::ATLAS_CRYSTALS_MAIN, "flowerRed_4_idle", MSound::DESTROY_STONE},
    {ObstacleToRemove::CLOUD, Root3dAsset::ATLAS_CLOUD, "tucha_00_cloud_3", MSound::DESTROY_CLOUD},
    {ObstacleToRemove::GLASS, Root3dAsset::ATLAS_CRYSTALS_MAIN, "glass_4/glass_40", MSound::DESTROY_GLASS},
};

// If a cell gets one of these overlays, the piece in the cell is removed.
constexpr int pieceRemovingOverlays[] = {CellType::MUSHROOM_1,   CellType::FLOWER_1, CellType::FLOWER_3, CellType::FLOWER_RED_1,
                                         CellType::FLOWER_RED_4, CellType::CLOUD_1,  CellType::CLOUD_3};

bool isLevelTarget(int code) { return levelTargets().checkKeyRequiredForQuest(LevelTargets::getQuestCellKey(code)); }

// Called when swamp or a spider web disappears from a cell. If the player must collect such items in this level, lets its picture
// fly to the counter at the edge of the screen. `view` contains the picture. `target`: code of the item, see ObstacleToRemove.
template <class Picture>
void letPictureFlyToCounter(BubbleCellBackground* view, int target) {
    const auto picture = view ? std::dynamic_pointer_cast<Picture>(view->cellForeground) : nullptr;
    if (!picture || !isLevelTarget(target)) return;
    view->cellForeground = nullptr; // `view` must not animate this picture any more
    picture->collect();             // starts the flight, and counts the item when it arrives
}

CherryBombBall* cherryBombIn(const BallPtr& ball) { return dynamic_cast<CherryBombBall*>(ball.get()); }

} // namespace

void BubbleCell::setBall(BallPtr ball) {
    ball_ = std::move(ball);
    if (ball_ && isSwamp() && ball_->isOfBaseType()) ball_->setVisible(false); // the swamp's reeds hide the piece
}

// Changes the snow on this cell. `level` is the number of layers, from 0 to 3.
void BubbleCell::setSnowDepth(int level) {
    if (level == snowDepth_) return;

    // The first snow puts out the fuse of a cherry bomb.
    CherryBombBall* const bomb = cherryBombIn(ball_); // null if the cell contains no cherry bomb
    if (snowDepth_ == 0 && bomb) bomb->extinguish();

    snowDepth_ = level;

    // When all snow has melted, the fuse burns again. The piece may also get a bonus.
    if (snowDepth_ == 0) {
        giveThawBonus();
        if (bomb) bomb->ignite();
    }

    updateView(); // draws the new snow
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

bool BubbleCell::isGlass() const { return GroundInfo::find(ground_)->glassStage != 0; }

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
    const GroundInfo& ground = *GroundInfo::find(ground_);
    if (!ground.glassStage) return;
    if (isGlassFull() && isLevelTarget(ground.levelTargetCode)) collectItem(ground.levelTargetCode);
    changeGroundType(ground.nextStageCode);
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

// An overlay is something that lies on a cell, for example leaves, a flower or a cloud. Called when a match, a bomb or a booster
// hits the overlay. Changes it to its next stage. After its last stage, the overlay disappears.
void BubbleCell::upgradeCellType() {
    const int nextStage = OverlayInfo::find(overlay_)->nextStageCode;
    if (nextStage == overlay_) return; // hits do not change this cell, for example because it has no overlay
    const bool disappears = nextStage == CellType::BLANK;

    // These overlays have their own functions, which remove them.
    if (isSwamp()) return clearSwamp();
    if (isSpiderWeb()) return clearWeb();
    if (isCloud() && disappears) return collectCloud();

    // Change all other overlays here.
    playHitEffects(disappears);
    changeCellType(nextStage);
}

// Called when a flower, a cloud, leaves, a frog or a mushroom was hit, before it changes. Plays the sound of the hit. If the
// obstacle now disappears, also counts it for the level's targets or the player's quests.
void BubbleCell::playHitEffects(bool disappears) {
    const bool isFrog = isSwampGenerator();
    if (isFlower()) {
        raiseDust();
        if (disappears)
            collectFlower();
        else
            SoundManager::addPostSound(flowerSound);
    } else if (isCloud()) {
        fadeOutOldCloud(overlay_);
        SoundManager::addPostSound(cloudSound);
    } else if (isLeaves()) {
        SoundManager::addPostSound(leafSound);
        if (disappears) QuestManager::instance().QueueTrackProgress(QuestEvent::COLLECT_BLOCKED_LEAVES, 1);
    } else if (isFrog) { // it always disappears
        SoundManager::addPostSound(frogSound);
        QuestManager::instance().QueueTrackProgress(questEventOfFrog, 1);
    } else if (isMushroom()) { // it grows, and each stage has its own sound
        SoundManager::addPostSound(mushroomSounds[overlay_ - CellType::MUSHROOM_1]);
    }
}

// If the player must collect such flowers in this level, lets the flower fly to its counter. A boss level does not count flowers.
void BubbleCell::collectFlower() {
    const int target = OverlayInfo::find(overlay_)->levelTargetCode;
    if (isLevelTarget(target) && !BossHitManager::isBossMode()) collectItem(target);
}

// Called when the swamp on this cell was hit. Removes the swamp.
void BubbleCell::clearSwamp() {
    // Report that swamp was removed. The other swamp cells then do not grow in this turn.
    BubbleLog::write("event {}", BubbleEvent::SWAMP_DESTROYED);
    BubbleAnimator::dispatchBubbleEvent(BubbleEvent::SWAMP_DESTROYED);

    SoundManager::addPostSound(MSound::SWAMP_REMOVE);
    QuestManager::instance().QueueTrackProgress(QuestEvent::DESTROY_REEDS, 1); // counts the swamp for the player's quests

    // If the player must collect swamp in this level, its picture flies to the counter. Start this before the cell changes.
    letPictureFlyToCounter<SwampCell>(cellView(), ObstacleToRemove::SWAMP);
    removeOverlayFromPiece();
}

// Called when the spider web on this cell was hit. Removes the web. The player can then move the piece that it has held.
void BubbleCell::clearWeb() {
    BubbleCellBackground* const view = cellView(); // shows the web
    if (!view) return;                             // the field has not drawn its cells yet, or no longer exists

    SoundManager::addPostSound(MSound::SWAMP_REMOVE); // webs have the same sound as swamp
    // Count the web for the player's quests. It only counts if the player wins the level.
    QuestManager::instance().queueTrackProgressWinLevel(QuestEvent::COLLECT_SPIDERWEB, 1);

    // If the player must collect webs in this level, the picture flies to the counter. Start this before the cell changes.
    letPictureFlyToCounter<SpiderWebCell>(view, ObstacleToRemove::WEB);
    removeOverlayFromPiece();
}

// Removes the swamp or the web from this cell. Swamp hides the piece, so shows the piece again.
void BubbleCell::removeOverlayFromPiece() {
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
    if (isLevelTarget(ObstacleToRemove::CLOUD)) collectItem(ObstacleToRemove::CLOUD);
    fadeOutOldCloud(stage);
    changeCellType(CellType::BLANK);
}

// Lets the picture of the cloud's old stage grow and fade in front of the new picture.
void BubbleCell::fadeOutOldCloud(int stage) {
    BubbleCellBackground* view = cellView();
    if (!view || !view->parent()) return;
    CloudUpdateAnimation animation;
    view->parent()->add(animation.container); // disposes itself when the cloud has faded
    animation.StartCloudUpdateAnimation(stage, getZeroPoint().x, getZeroPoint().y);
}

// Called when a flower, a cloud or glass was removed from this cell, and the player must collect such items in this level. Lets a
// picture of the item fly to the counter at the edge of the screen. `code` is the code of the item, see ObstacleToRemove.
void BubbleCell::collectItem(int code) {
    // Find the picture and the sound of this item.
    const CollectedItemImage& image = *std::ranges::find(collectedItemImages, code, &CollectedItemImage::itemCode);
    SoundManager::addPostSound(image.sound);

    // Show the picture in the middle of the cell.
    BubbleField* field = BubbleField::getInstance();
    const auto picture = rt::make<rt::Picture>(textureOf(image.atlas, image.picture));
    picture->setPivot(picture->localBounds().centre().x, picture->localBounds().centre().y);
    picture->setScale(1 / BallImage::TEXTURE_SCALE_ATLAS_MAIN); // the texture is larger than the picture in the game
    picture->setPosition(getCenterPoint().x, getCenterPoint().y);
    field->add(picture);

    // Let the picture fly to the counter. When it arrives, count the item. flyToCounter() then removes the picture.
    const auto onArrival = [picture = picture.get(), code] {
        levelTargets().addCollectedFlower(*picture, code); // despite its name, also counts clouds and glass
    };
    levelTargets().flyToCounter(*picture, LevelTargets::getQuestCellKey(code), onArrival);
}

// Called when a match, a bomb or a booster has hit the piece in this cell. Collects the piece, and removes the snow and the web
// on it. `delay`: milliseconds until this happens. Returns true if a piece has been collected now.
bool BubbleCell::collectElement(int delay) {
    // A mushroom cannot be collected.
    if (isMushroom()) {
        Log::w("BubbleAnimator has collect Mushroom. Don't let him do it!!!");
        reportPieceCollected(); // lets the turn continue
        return false;
    }

    // If there is a delay, this function is called again later.
    if (delay > 0) {
        collectElementLater(delay);
        return false;
    }

    if (isSnowCovered()) setSnowDepth(0);
    if (isSpiderWeb()) destroySpiderWeb();

    if (!ball_) return false; // the piece has disappeared while collectElementLater() was waiting

    // Take the piece out of the cell, and collect it.
    const BallPtr piece = std::exchange(ball_, nullptr);
    piece->collect(); // when the piece has disappeared, the turn continues
    return true;
}

// The turn waits until the piece reports that it has been collected. If the piece disappears during the delay, the cell sends
// this report instead.
void BubbleCell::collectElementLater(int delay) {
    rt::timers().afterMilliseconds(delay, this, [this] {
        const bool hasPieceDisappeared = !ball_ && !isMushroom(); // for a mushroom, collectElement() sends the report
        if (hasPieceDisappeared) reportPieceCollected();
        collectElement();
    });
}

void BubbleCell::reportPieceCollected() {
    BubbleAnimator::dispatcher().dispatch(BubbleActionCompleteEvent(BubbleField::getInstance()->weakRef(), pos(), ball_,
                                                                    BubbleAction::COLLECT, "collectElement : " + toString()));
}

void BubbleCell::upgradeElement() {
    if (!ball_) return;
    const bool isLastHit = ball_->hasHitPoints() && ball_->hitPoints() <= 1;
    ball_->weaken();
    if (isLastHit) collectElement();
}

void BubbleCell::applySnowball(int level) {
    setSnowDepth(level);
    if (level <= 0 || !ball_ || ball_->extraValue() == 0) return;
    // Make the extra value permanent. Otherwise, the frozen piece would lose it when the player makes the next match.
    ball_->setExtraValuePermanent(ball_->extraValuePermanent() + ball_->extraValue());
    ball_->setExtraValue(0);
}

void BubbleCell::meltSnow() {
    setSnowDepth(std::max(0, snowDepth_ - 1));
    rt::timers().afterMilliseconds(delayAfterSnowMelt, this, [this] {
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
