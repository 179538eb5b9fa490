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
    pointAt(nullptr);
}

rt::DisplayPtr BoosterCursor::makePicture() const {
    const double scale = pictureScale / Booster::atlasScale(boosterNumber_);
    if (const rt::SpritePtr figure = BoosterCursorView::makeFigure(boosterNumber_, BoosterCursorView::LOCUST_OFFSET_X)) {
        figure->setScale(scale * (boosterNumber_ == ShopListItems::BOOST_LOCUST ? locustScale : 1));
        return figure;
    }
    const bool isCat = boosterNumber_ == ShopListItems::BOOST_CAT, isHand = boosterNumber_ == ShopListItems::BOOST_HAND;
    const std::string atlas = isCat && !atlas_.ends_with("_new") ? atlas_ + "_new" : atlas_;
    const auto clip = rt::make<rt::FrameClip>(framesOf(atlas, isCat ? "Fish" : "cursor"), framesPerSecond_);
    clip->setScale(scale);
    clip->setPosition(-clip->width() / (isHand ? 3 : 2), -clip->height() / (isHand || isCat ? 3 : 2));
    rt::clock().add(*clip);
    return clip;
}

// Creates the particles that the cursor leaves behind. They have their own layer, so that they can fade after the cursor has been
// removed.
void BoosterCursor::leaveTrail() {
    off(ADDED_TO_STAGE, this, &BoosterCursor::leaveTrail);
    if (boosterNumber_ == ShopListItems::BOOST_HAND) return Log::n("CookCollectsVegetables.createParticleEmitter");
    if (boosterNumber_ == ShopListItems::BOOST_LOCUST) return;
    const auto trail = rt::make<rt::Sprite>();
    trail->setTouchable(false);
    if (boosterNumber_ == ShopListItems::BOOST_PICK) trail->setPosition(cellSize / 2, cellSize / 2);
    parent()->addAt(trail, parent()->indexOf(*this));
    LevelState::current().on(LevelState::END, trail.get(), &rt::Sprite::dispose);
    const char* const preset =
        boosterNumber_ == ShopListItems::BOOST_CAT ? ParticlesPreset::BOOSTER_CURSOR_FISH : ParticlesPreset::BOOSTER_CURSOR_DUST;
    rt::clock().everySeconds(secondsBetweenTrailParticles, this,
                             [this, trail, preset] { ParticleManager::createParticles(*trail, preset, x(), y()); });
    on(REMOVED, trail.get(),
       [trail = trail.get()] { rt::clock().afterSeconds(trailLifeSeconds, trail, [trail] { trail->dispose(); }); });
}

void BoosterCursor::show() {
    setScale(zoomStartScale);
    setAlpha(0);
    rt::clock().tween(this, zoomSeconds, rt::Ease::OutQuad).scaleTo(1).alphaTo(1).onComplete([this] { onShown(); });
}

void BoosterCursor::onShown() {
    if (GamePanel::instance && GamePanel::instance->boosterTargetWasChosen()) return; // the player has already chosen a target
    rt::Point start{fieldWidth / 2 - 20, fieldWidth / 2};
    if (const BoosterLesson* const lesson = HelperHF::onScreen ? BoosterLesson::ofLevel(field().gameData.level) : nullptr)
        start = lesson->cursorStart;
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
    cell_ = cell;
    notifyTutorial();
    if (!cell_->isClosed() && std::exchange(lastTargetCell_, cell_) != cell_) glideToCell();
}

void BoosterCursor::notifyTutorial() {
    const BoosterLesson* const lesson = BoosterLesson::ofLevel(field().gameData.level);
    if (!lesson || lesson->booster != boosterNumber_ || !lesson->isWantedCell(*cell_)) return;
    const bool isFirst = !lesson->wasShown;
    if (isFirst) {
        lesson->isCursorInRightPosition = true;
        HelperHF::addHintToAcceptBoosterBtn();
        lesson->wasShown = true;
        HelperHF::savePropertyToSO(lesson->wasShownKey, true);
    }
    const bool marks = HelperHF::onScreen && (isFirst || boosterNumber_ != ShopListItems::BOOST_CAT);
    if (marks && GamePanel::instance) GamePanel::instance->markBoosterTarget(*cell_);
}

void BoosterCursor::glideToCell() {
    const bool isLocust = boosterNumber_ == ShopListItems::BOOST_LOCUST;
    const rt::Point to = isLocust ? BoosterLocust::startOfRow(*cell_) : pointInBoosterLayer(*cell_);
    rt::clock().remove(glideTween_);
    glideTween_ = rt::clock().tween(this, glideSeconds, rt::Ease::OutQuad).moveTo(int(to.x), int(to.y)).shared_from_this();
    if (!isLocust) return;
    setAlpha(glidingLocustAlpha);
    glideTween_->onComplete([this] { setAlpha(1); });
}

void BoosterCursor::onResize() {
    lastTargetCell_ = nullptr;
    pointAt(cell_);
}

} // namespace hollyfen
