#include "level/balls/storages/CauldronBall.h"

#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/BubbleMain.h"
#include "level/animations/ShakyItemAnimation.h"
#include "level/balls/storages/CauldronJugCursor.h"
#include "level/balls/storages/CauldronRecipe.h"
#include "level/balls/storages/SkelCauldron.h"
#include "level/balls/storages/SkelCauldronFactory.h"
#include "level/balls/storages/StorageSticker.h"
#include "level/field/BubbleAnimator.h"
#include "level/field/BubbleField.h"
#include "level/field/SelectionCells.h"
#include "runtime/anim/Clock.h"
#include "runtime/display/Stage.h"
#include "toolkit/windows/Dialog.h"

namespace hollyfen {

namespace {

constexpr double cauldronSize = 2 * BaseBall::SIZE;
constexpr double chargesStickerOffset = 2; // pixels, to the right and down
constexpr double stickerFadeSeconds = 0.2;

} // namespace

// Called when a cauldron is created. A cauldron covers 2 x 2 cells of the field, and brews potions from vegetables that the
// player collects. Creates everything that the player sees of it.
void CauldronBall::onCreated() {
    StorageBall::onCreated();
    // The player can touch the cauldron only when a potion is ready, see finishBrewing().
    setTouchable(false);

    // Add the animated picture of the cauldron. The point (SIZE, SIZE) is the middle of the four cells.
    cauldronClip_ = view_->add(SkelCauldronFactory::getInstance().createCauldron());
    cauldronClip_->setPosition(SIZE, SIZE);
    cauldronClip_->setTouchable(false);

    // Add the stickers, which show how many vegetables are still missing.
    view_->add(stickerLayer_)->setPosition(SIZE, SIZE);

    // Add an invisible square that receives the touches, because the picture does not receive any.
    view_->add(rt::make<rt::Quad>(cauldronSize, cauldronSize))->setAlpha(0);
}

void CauldronBall::onDispose() {
    if (jugCursor_) jugCursor_->dispose();
    StorageBall::onDispose();
}

// Called when the level starts. A cauldron collects vegetables and brews potions from them. Tells the cauldron which vegetables
// it needs, and how many potions it brews. `config`: these settings from the level's file.
void CauldronBall::init(const std::string& key, const LevelData::PieceStorage& config) {
    // Read the list of vegetables. Create a small sticker on the cauldron for each of them, which shows how many are missing.
    StorageBall::init(key, config);

    // The "charges" are the potions that the cauldron still has to brew. It brews at least one.
    setCharges(std::max(1, config.potionCount));

    // The kinds of vegetables determine the potion. For example, a potion from watermelons (2) and tomatoes (4) has the key
    // "2+4".
    std::vector<int> kinds;
    for (const StorageListItem& item : items()) kinds.push_back(item.ballType);
    potionType_ = CauldronRecipe::getRecipeUID(kinds);

    // Show the empty cauldron in the colour of the potion.
    cauldronClip_->setPotionType(potionType_);
    cauldronClip_->setState(SkelCauldron::STATE_INACTIVE);
}

void CauldronBall::initStickers() {
    StorageBall::initStickers();
    chargesSticker_ = add(rt::make<StorageSticker>(BallType::PUMPKIN));
    chargesSticker_->hideStickerBody();
    chargesSticker_->setTouchable(false);
    chargesSticker_->setPosition(SIZE + chargesStickerOffset,
                                 cauldronSize + chargesStickerOffset - chargesSticker_->height() / 2);
}

void CauldronBall::setCharges(int charges) {
    charges_ = charges;
    chargesSticker_->setVisible(charges > 0);
    if (charges > 0) chargesSticker_->setCount(charges);
}

void CauldronBall::fadeStickersTo(double alpha) {
    rt::clock().removeTweens(stickerLayer_.get());
    rt::clock().tween(stickerLayer_.get(), stickerFadeSeconds).alphaTo(alpha);
}

// -- Brewing

bool CauldronBall::isBoiling() const { return cauldronClip_->state() == SkelCauldron::STATE_BOIL; }
bool CauldronBall::isReadyToUse() const { return cauldronClip_->state() == SkelCauldron::STATE_READY; }

// Called when a piece beside the cauldron is collected. If the cauldron needs the piece for its potion, the cauldron takes it,
// and this function returns true. `from`: the cell of the piece.
bool CauldronBall::collectItem(int ballType, BubblePosition from) {
    if (!StorageBall::collectItem(ballType, from)) return false; // the cauldron does not need the piece
    SoundManager::addPostSound(MSound::CAULDRON_ADD_ITEM);
    if (isFull()) {
        finishBrewing(); // the potion is ready
    } else if (!isBoiling()) {
        // This is the first vegetable, so the cauldron begins to boil.
        cauldronClip_->setState(SkelCauldron::STATE_BOIL);
        SoundManager::playAmbientSound(MSound::CAULDRON_BREWS);
    }
    return true;
}

// A cauldron collects vegetables and brews a potion from them. Called when it has collected all of them, so that the potion is
// ready.
void CauldronBall::finishBrewing() {
    // From now on, the player can tap the cauldron to take the potion.
    cauldronClip_->setState(SkelCauldron::STATE_READY);
    setTouchable(true);

    // Stop the sound of boiling, unless another cauldron is still boiling.
    if (!BubbleField::getInstance()->hasAnyBoilingCauldron()) SoundManager::stopAmbientSound(MSound::CAULDRON_BREWS);

    // Hide the stickers, which show the missing vegetables. Then update the number of potions that the cauldron can still brew.
    fadeStickersTo(0);
    setCharges(charges_ - 1);

    // Show a jug with the potion in the cauldron.
    jug_ = SkelCauldronFactory::getInstance().createJug();
    jug_->setPotionType(potionType_);
    jug_->setState(SkelCauldronJug::STATE_IDLE);
    cauldronClip_->attachJug(jug_);

    SoundManager::addPostSound(MSound::CAULDRON_ELIXIR_BREWED);
    SoundManager::addPostSound(MSound::CAULDRON_EXTINGUISHES_FIRE);
}

void CauldronBall::shake() {
    if (!wobbleAnimation_) wobbleAnimation_ = std::make_shared<ShakyItemAnimation>(cauldronClip_);
    wobbleAnimation_->start();
}

// -- Pouring

bool CauldronBall::hasCellToPourOn() const {
    return !BubbleField::getInstance()->getEffectTargetCandidates(BubbleCell::isVulnerableToCauldronPotion).empty();
}

// Called when the player taps a cauldron whose potion is ready. Takes the jug with the potion out of the cauldron. The jug then
// follows the mouse pointer until the player pours the potion onto a piece.
void CauldronBall::beginUsePhase() {
    BubbleField::getInstance()->isCauldronJugActive = true; // the player cannot swap pieces while they carry the jug

    // Take the jug out of the cauldron. At first, it stays at the same place on the screen.
    BubbleMain& level = *BubbleMain::getInstance();
    const rt::Point jugPosition = level.toLocal(jug_->toGlobal({}));
    cauldronClip_->detachJug();
    jugCursor_ = level.add(rt::make<CauldronJugCursor>(jug_));
    jugCursor_->setPosition(jugPosition.x, jugPosition.y);

    // From now on, onStageTouch() moves the jug and lets the player pour the potion.
    rt::stage().on(TOUCH, this, &CauldronBall::onStageTouch);
}

// The player carries a jug with a potion, and must pour it onto a piece. Called whenever they move the mouse, click or touch the
// screen:
// - If the mouse has moved, the jug follows the pointer. It does not follow a finger.
// - If the player has clicked or tapped a piece, the jug pours the potion onto it.
void CauldronBall::onStageTouch(rt::TouchEvent& event) {
    // Do nothing while a window is open, the level is paused or the field does not wait for the player.
    BubbleField& field = *BubbleField::getInstance();
    if (!Dialog::createdDialogs().empty() || BubbleMain::getInstance()->isPaused() || !field.waitsForPlayer()) return;

    // Find the cell below the pointer. There is none if another object, such as the open settings panel, covers the field.
    const rt::Point pointer = event.touch.globalPosition;
    const bool isTouchOnField = event.touch.target && event.touch.target->isInside(field);
    BubbleCell* const cell = isTouchOnField ? field.getCellByCoords(pointer) : nullptr;
    const bool canPourHere = cell && BubbleCell::isVulnerableToCauldronPotion(*cell);

    // Decide where the jug moves. Over the field, it always moves to the middle of a cell, even if the player cannot pour the
    // potion there. Elsewhere, it moves to the pointer.
    const rt::Point jugTarget = cell ? field.toGlobal(cell->getCenterPoint()) : pointer;

    // Let the jug follow the mouse. pointerHovers() is true if the mouse has moved without a pressed button. It is never true for
    // a finger. If the player can pour the potion here, also highlight the cell.
    if (event.pointerHovers()) {
        SelectionCells::updateSingleSelection(canPourHere ? cell : nullptr);
        jugCursor_->moveTo(jugTarget);
    }

    // If the player has clicked or tapped a suitable piece, pour the potion.
    const bool wasTapped = event.ended() && !event.touch.cancelled;
    if (wasTapped && canPourHere) {
        jugCursor_->moveTo(jugTarget); // after a tap with a finger, the jug is still elsewhere
        usePotionOnCell(*cell);
        SelectionCells::updateSingleSelection(nullptr); // removes the highlight
    }
}

// Called when the player has chosen the piece for the potion. Lets the jug pour the potion onto this piece.
void CauldronBall::usePotionOnCell(BubbleCell& cell) {
    // The player no longer carries the jug. They have to wait until the potion has been poured.
    rt::stage().off(TOUCH, this, &CauldronBall::onStageTouch);
    BubbleField::getInstance()->isCauldronJugActive = false;
    BubbleField::getInstance()->lockField();

    // Pour the potion. Then applyPotion() changes the piece. When the jug has disappeared, onJugHidden() continues the game.
    SoundManager::addPostSound(MSound::CAULDRON_ELIXIR_POUR);
    jugCursor_->usePotion([this, &cell] { applyPotion(cell); }, [this] { onJugHidden(); });
}

void CauldronBall::applyPotion(BubbleCell& cell) {
    cell.ball()->transformedByCauldron = true;
    cell.ball()->transformWithoutEvent(CauldronRecipe::bombSubtypeOf(potionType_)); // no turn is running that waits for a report
}

void CauldronBall::onJugHidden() {
    cauldronClip_->attachJug(jugCursor_->extractJug());
    std::exchange(jugCursor_, nullptr)->dispose();
    brewAgainOrLeaveField();
}

// Called when the player has poured a potion from this cauldron. The cauldron brews the next potion. After its last potion, it
// leaves the field instead. In both cases, the player can then make the next move, unless the level ends.
void CauldronBall::brewAgainOrLeaveField() {
    if (charges_ > 0) {
        // Empty the cauldron. It needs the same vegetables again, so show the stickers with the missing vegetables.
        cauldronClip_->setState(SkelCauldron::STATE_INACTIVE);
        resetCounters();
        fadeStickersTo(1);
        BubbleMain::getInstance()->checkEndGame(); // ends the level, or lets the player make the next move
    } else {
        // Remove the cauldron, like a matched piece. Then let other pieces fall into its cells.
        SoundManager::addPostSound(MSound::CAULDRON_COLLECT);
        BubbleAnimator::addActionsPack(collectStorage());
        BubbleField::getInstance()->fullDown();
    }
}

void CauldronBall::playDestroy() {
    cauldronClip_->playState(SkelCauldron::STATE_HIDE, [this] { onCollectCompleteHandler(); });
}

} // namespace hollyfen
