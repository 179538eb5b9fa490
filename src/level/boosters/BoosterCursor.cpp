#include "level/boosters/BoosterCursor.h"

#include "app/Main.h"
#include "base/log/Log.h"
#include "data/ShopListItems.h"
#include "level/LevelPictures.h"
#include "level/boosters/BoosterCursorView.h"
#include "level/boosters/BoosterLesson.h"
#include "level/boosters/BoosterLocust.h"
#include "level/field/BubbleField.h"
#include "level/hud/GamePanel.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"
#include "tutorial/HelperHF.h"

namespace hollyfen {

namespace {

constexpr double cellSize = BubbleCell::CELL_SIZE, fieldWidth = BubbleField::FIELD_SIZE * cellSize;
constexpr rt::Point pointInMiddleCell{fieldWidth / 2 - 20, fieldWidth / 2};
constexpr double pictureScale = 0.75, locustScale = 0.7;
constexpr double zoomStartScale = 4, zoomSeconds = 0.5;
constexpr double glideSeconds = 0.4, glidingLocustAlpha = 0.5;
constexpr double secondsBetweenTrailParticles = 0.1, trailLifeSeconds = 2; // seconds

BubbleField& field() { return *BubbleField::getInstance(); }

} // namespace

BoosterCursor::BoosterCursor(const Booster& booster, double framesPerSecond)
    : boosterNumber_(booster.numericId()), atlas_(booster.atlasName), framesPerSecond_(framesPerSecond) {}

void BoosterCursor::onCreated() {
    setTouchable(false);
    add(makePicture());
    if (Main::instance) Main::instance->on(Main::RESIZE_RECALCULATION_COMPLETE, this, &BoosterCursor::onResize);
    LevelState::current().on(LevelState::END, this, &BoosterCursor::dispose);
    on(ADDED_TO_STAGE, this, &BoosterCursor::leaveTrail);
    on(REMOVED_FROM_STAGE, this, &BoosterCursor::dispose);
    pointAt(nullptr); // null: start near the middle of the top row
}

rt::DisplayPtr BoosterCursor::makePicture() const {
    const double scale = pictureScale / Booster::atlasScale(boosterNumber_);
    if (const rt::SpritePtr figure = BoosterCursorView::makeFigure(boosterNumber_)) { // only for the magic wand and the locust
        figure->setScale(scale * (boosterNumber_ == ShopListItems::BOOST_LOCUST ? locustScale : 1));
        return figure;
    }
    const bool isCat = boosterNumber_ == ShopListItems::BOOST_CAT, isHand = boosterNumber_ == ShopListItems::BOOST_HAND;
    // The catalogue may contain the old name of the cat's atlas, without "_new".
    const std::string atlas = isCat && !atlas_.ends_with("_new") ? atlas_ + "_new" : atlas_;
    const char* const pictures = isCat ? "Fish" : "cursor"; // the cursor of the cat is a fish, which lures the cat
    const auto clip = rt::make<rt::FrameClip>(framesOf(atlas, pictures), framesPerSecond_);
    clip->setScale(scale);
    // The point of the picture that lies on the chosen cell. For the hand, this point is near the fingers.
    const rt::Point tip{clip->width() / (isHand ? 3 : 2), clip->height() / (isHand || isCat ? 3 : 2)};
    clip->setPosition(-tip.x, -tip.y);
    rt::clock().add(*clip);
    return clip;
}

// Creates the particles that the cursor leaves behind. They have their own layer, so that they can fade after the cursor has been
// removed.
void BoosterCursor::leaveTrail() {
    off(ADDED_TO_STAGE, this, &BoosterCursor::leaveTrail);
    const bool isHand = boosterNumber_ == ShopListItems::BOOST_HAND, isLocust = boosterNumber_ == ShopListItems::BOOST_LOCUST;
    if (isHand) Log::n("CookCollectsVegetables.createParticleEmitter"); // a debug message without further meaning
    if (isHand || isLocust) return;                                     // these two cursors leave no particles behind

    const auto trail = rt::make<rt::Sprite>();
    trail->setTouchable(false);
    const bool isWand = boosterNumber_ == ShopListItems::BOOST_PICK;
    if (isWand) trail->setPosition(cellSize / 2, cellSize / 2); // the dust falls from the wand's stick, not from its star
    parent()->addAt(trail, parent()->indexOf(*this));
    LevelState::current().on(LevelState::END, trail.get(), &rt::Sprite::dispose);
    const char* const preset =
        boosterNumber_ == ShopListItems::BOOST_CAT ? ParticlesPreset::BOOSTER_CURSOR_FISH : ParticlesPreset::BOOSTER_CURSOR_DUST;
    rt::clock().everySeconds(secondsBetweenTrailParticles, this,
                             [this, trail, preset] { ParticleManager::createParticles(*trail, preset, x(), y()); });
    on(REMOVED, trail.get(), [trail = trail.get()] { // the cursor is gone, but its last particles are still fading
        rt::clock().afterSeconds(trailLifeSeconds, trail, [trail] { trail->dispose(); });
    });
}

void BoosterCursor::show() {
    setScale(zoomStartScale);
    setAlpha(0);
    rt::clock().tween(this, zoomSeconds, rt::Ease::OutQuad).scaleTo(1).alphaTo(1).onComplete([this] { onShown(); });
}

// Moves the new cursor to a cell near the middle of the field. During a lesson of the tutorial, moves it to the lesson's cell.
void BoosterCursor::onShown() {
    if (GamePanel::instance && GamePanel::instance->boosterTargetWasChosen()) return; // the player has already chosen a target
    const BoosterLesson* const lesson = HelperHF::onScreen ? BoosterLesson::ofLevel(field().gameData.level) : nullptr;
    const rt::Point start = lesson ? lesson->cursorStart : pointInMiddleCell;
    pointAt(field().getNeihgborCellNotEmptyByCoords(field().toGlobal(start)));
}

// Returns the cell at which a new cursor starts, near the middle of the top row; null: the accept button covers this place.
BubbleCell* BoosterCursor::firstCell() const {
    const rt::Point point = field().toGlobal({fieldWidth / 2 + 1, cellSize / 2});
    if (GamePanel::instance && GamePanel::instance->pointOverButtons(point)) return nullptr;
    return boosterNumber_ == ShopListItems::BOOST_LOCUST ? field().getCellByCoordsForLocust(point)
                                                         : field().getNeihgborCellNotEmptyByCoords(point);
}

void BoosterCursor::pointAt(BubbleCell* cell) {
    Log::n("Buster cursor setPosition:", cell ? cell->toString() : "null");
    if (!cell) cell = firstCell();
    if (!cell) return;
    chosenCell_ = cell;
    notifyTutorial();
    const bool isHole = cell->isClosed(); // the player can choose a hole in the field, but the cursor does not move there
    if (isHole || cell == shownAtCell_) return;
    shownAtCell_ = cell;
    glideToCell();
}

// In some levels, the tutorial teaches a booster. When the cursor reaches a cell that the lesson is about, the tutorial chooses
// this cell for the player. The first time, it also explains the button that uses the booster.
void BoosterCursor::notifyTutorial() {
    const BoosterLesson* const lesson = BoosterLesson::ofLevel(field().gameData.level);
    const bool isAtLessonCell = lesson && lesson->booster == boosterNumber_ && lesson->isLessonCell(*chosenCell_);
    if (!isAtLessonCell) return;
    const bool isFirstTime = !lesson->wasShown;
    if (isFirstTime) {
        lesson->keepCursorInPlace(); // from now on, the player cannot drag the cursor to another cell
        HelperHF::addHintToAcceptBoosterBtn();
        lesson->markAsShown();
    }

    const bool isTutorialVisible = HelperHF::onScreen;
    if (!isTutorialVisible || !GamePanel::instance) return;
    // The lesson about the cat accepts several cells, so the player can choose another cell after the first one.
    const bool letsPlayerChoose = boosterNumber_ == ShopListItems::BOOST_CAT && !isFirstTime;
    if (!letsPlayerChoose) GamePanel::instance->markBoosterTarget(*chosenCell_);
}

void BoosterCursor::glideToCell() {
    const bool isLocust = boosterNumber_ == ShopListItems::BOOST_LOCUST;
    const rt::Point to = isLocust ? BoosterLocust::startOfRow(*chosenCell_) : pointInBoosterLayer(*chosenCell_);
    rt::clock().remove(glideTween_);
    glideTween_ = rt::clock().tween(this, glideSeconds, rt::Ease::OutQuad).moveTo(int(to.x), int(to.y)).shared_from_this();
    if (!isLocust) return;
    setAlpha(glidingLocustAlpha);
    glideTween_->onComplete([this] { setAlpha(1); });
}

void BoosterCursor::onResize() {
    shownAtCell_ = nullptr; // otherwise, pointAt() would not move the cursor, because the cell is the same
    pointAt(chosenCell_);
}

} // namespace hollyfen
