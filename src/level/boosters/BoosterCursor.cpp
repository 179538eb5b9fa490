#include "level/boosters/BoosterCursor.h"

#include "app/Main.h"
#include "base/log/Log.h"
#include "data/ShopListItems.h"
#include "level/AtlasTextures.h"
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

// Returns the name of the atlas that contains the booster's pictures. For the cat, the catalogue may still contain the atlas's
// old name, without "_new".
std::string atlasOf(const Booster& booster) {
    const bool hasOldName = booster.numericId() == ShopListItems::BOOST_CAT && !booster.atlasName.ends_with("_new");
    return hasOldName ? booster.atlasName + "_new" : booster.atlasName;
}

// Returns the point of the cursor's picture that lies on the chosen cell.
rt::Point cursorTipOf(const rt::FrameClip& picture, int booster) {
    const double width = picture.width(), height = picture.height();
    if (booster == ShopListItems::BOOST_HAND) return {width / 3, height / 3}; // near the fingers
    if (booster == ShopListItems::BOOST_CAT) return {width / 2, height / 3};
    return {width / 2, height / 2};
}

// Returns the particles that the booster's cursor leaves behind; null: none.
const char* trailParticlesOf(int booster) {
    switch (booster) {
    case ShopListItems::BOOST_HAND:
    case ShopListItems::BOOST_LOCUST: return nullptr;
    case ShopListItems::BOOST_CAT: return ParticlesPreset::BOOSTER_CURSOR_FISH; // the cursor of the cat is a fish
    default: return ParticlesPreset::BOOSTER_CURSOR_DUST;
    }
}

// Called when the cursor has reached the right cell for the first time. Shows the player the button that uses the booster.
void explainAcceptButton(const BoosterLesson& lesson) {
    lesson.markTargetReached(); // from now on, the cursor follows the player's taps, but not a dragged finger
    HelperHF::addHintToAcceptBoosterBtn();
}

// Chooses the booster's cell, as if the player had tapped it. Only has an effect while the tutorial is visible.
void tapCellForPlayer(BubbleCell& cell) {
    const bool isTutorialVisible = HelperHF::onScreen;
    if (isTutorialVisible && GamePanel::instance) GamePanel::instance->markBoosterTarget(cell);
}

} // namespace

BoosterCursor::BoosterCursor(const Booster& booster, double framesPerSecond)
    : boosterId_(booster.numericId()), atlas_(atlasOf(booster)), framesPerSecond_(framesPerSecond) {}

// The player has selected a booster, a tool that they use on a cell. This cursor shows the booster above the cell. Called when
// the cursor is created.
void BoosterCursor::onCreated() {
    setTouchable(false); // the player must be able to touch the cells behind the cursor
    add(makePicture());

    // Register the functions that react to events. The order does not matter.
    if (Main::instance) Main::instance->on(Main::RESIZE_RECALCULATION_COMPLETE, this, &BoosterCursor::onResize);
    LevelState::current().on(LevelState::END, this, &BoosterCursor::dispose); // removes the cursor when the level ends
    on(ADDED_TO_STAGE, this, &BoosterCursor::leaveTrail);                     // starts to create particles behind the cursor
    on(REMOVED_FROM_STAGE, this, &BoosterCursor::dispose);

    moveToCell(nullptr); // null: start near the middle of the top row
}

// Creates the picture of the cursor. The cursor shows the booster that the player has selected, above the cell at which the
// player aims.
rt::DisplayObjectPtr BoosterCursor::makePicture() const {
    // In the atlases, some boosters are drawn larger than others. This scale makes all cursors equally large.
    const double scale = pictureScale / Booster::atlasScale(boosterId_);

    // The magic wand and the locust are animated figures. For all other boosters, makeCursorAnimation() returns null.
    if (const rt::SpritePtr figure = BoosterCursorView::makeCursorAnimation(boosterId_)) {
        const bool isLocust = boosterId_ == ShopListItems::BOOST_LOCUST;
        figure->setScale(isLocust ? scale * locustScale : scale);
        return figure;
    }

    // All other boosters are clips, which show several pictures one after the other.
    const bool isCat = boosterId_ == ShopListItems::BOOST_CAT;
    const char* const pictures = isCat ? "Fish" : "cursor"; // the fish lures the cat
    const auto clip = rt::make<rt::FrameClip>(framesOf(atlas_, pictures), framesPerSecond_);
    clip->setScale(scale);

    // Move the clip so that its tip points at the chosen cell. For example, the tip of the hand is near the fingers.
    const rt::Point tip = cursorTipOf(*clip, boosterId_);
    clip->setPosition(-tip.x, -tip.y);
    rt::clock().add(*clip); // starts the animation
    return clip;
}

// Called when the cursor appears. From now on, the cursor leaves particles behind, for example dust.
void BoosterCursor::leaveTrail() {
    off(ADDED_TO_STAGE, this, &BoosterCursor::leaveTrail); // so that this function is called only once
    const bool isHand = boosterId_ == ShopListItems::BOOST_HAND;
    if (isHand) Log::n("CookCollectsVegetables.createParticleEmitter"); // only a debug message

    // Some cursors leave no particles behind.
    const char* const particles = trailParticlesOf(boosterId_);
    if (!particles) return;

    // Ten times per second, create new particles at the current position of the cursor.
    const rt::SpritePtr layer = addTrailLayer();
    rt::clock().everySeconds(secondsBetweenTrailParticles, this,
                             [this, layer, particles] { ParticleManager::createParticles(*layer, particles, x(), y()); });
}

// Called when the cursor appears. Adds a layer for the particles that the cursor leaves behind, and returns this layer.
rt::SpritePtr BoosterCursor::addTrailLayer() {
    // Create the layer, and put it directly behind the cursor.
    const auto layer = rt::make<rt::Sprite>();
    layer->setTouchable(false);
    const bool isWand = boosterId_ == ShopListItems::BOOST_PICK; // the "pick" looks like a magic wand
    if (isWand) layer->setPosition(cellSize / 2, cellSize / 2);  // the dust falls from the wand's stick, not from its star
    parent()->addAt(layer, parent()->indexOf(*this));

    // When the cursor is removed, keep the layer until the last particles have faded. Then remove the layer, too.
    const auto removeLater = [layer = layer.get()] {
        rt::clock().afterSeconds(trailLifeSeconds, layer, [layer] { layer->dispose(); });
    };
    // The cursor sends the event REMOVED. The layer is the owner of the callback, which is not called after the layer's end.
    on(REMOVED, layer.get(), removeLater);

    // When the level ends, remove the layer immediately.
    LevelState::current().on(LevelState::END, layer.get(), &rt::Sprite::dispose);
    return layer;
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
    moveToCell(field().getNeihgborCellNotEmptyByCoords(field().toGlobal(start)));
}

// Returns the cell at which a new cursor starts, near the middle of the top row; null: the accept button covers this place.
BubbleCell* BoosterCursor::firstCell() const {
    const rt::Point point = field().toGlobal({fieldWidth / 2 + 1, cellSize / 2});
    if (GamePanel::instance && GamePanel::instance->pointOverButtons(point)) return nullptr;
    return boosterId_ == ShopListItems::BOOST_LOCUST ? field().getCellByCoordsForLocust(point)
                                                     : field().getNeihgborCellNotEmptyByCoords(point);
}

// Moves the cursor to this cell. If `cell` is null, moves it to its first cell, near the middle of the top row.
void BoosterCursor::moveToCell(BubbleCell* cell) {
    Log::n("Buster cursor setPosition:", cell ? cell->toString() : "null");
    if (!cell) cell = firstCell();
    if (!cell) return; // null if the accept button covers the first cell

    cell_ = cell;
    chooseLessonTarget(); // only if the tutorial explains this booster
    glideToCell();
}

// In some levels, the tutorial teaches the player to use a booster on a certain cell, the lesson's cell. Called each time the
// booster's cursor moves to a cell. If this is the lesson's cell, helps the player.
void BoosterCursor::chooseLessonTarget() {
    // Do nothing if this level has no lesson about this booster, or if the cursor is at another cell.
    const BoosterLesson* const lesson = BoosterLesson::ofLevel(field().gameData.level);
    const bool isAtLessonCell = lesson && lesson->booster == boosterId_ && lesson->isTargetCell(*cell_);
    if (!isAtLessonCell) return;

    if (!lesson->wasShown) {
        // The first time, tap the cell for the player. Then they only have to press the button that uses the booster.
        explainAcceptButton(*lesson);
        lesson->markAsShown();
        tapCellForPlayer(*cell_);
    } else if (!lesson->hasSeveralTargets) {
        // Later, only do this if the lesson has a single target. If it has several, the player chooses one of them.
        tapCellForPlayer(*cell_);
    }
}

// A booster is a tool that the player uses on a cell, for example a magic wand. Called when the player has chosen a cell. Moves
// the booster's cursor there.
void BoosterCursor::glideToCell() {
    // Do nothing if the cursor is already there or on its way, or if the cell is a hole in the field.
    if (cell_ == glideTarget_ || cell_->isClosed()) return;
    glideTarget_ = cell_;

    // The locust clears a whole row, so its cursor moves to the start of the row.
    const bool isLocust = boosterId_ == ShopListItems::BOOST_LOCUST;
    const rt::Point to = isLocust ? BoosterLocust::startOfRow(*cell_) : pointInBoosterLayer(*cell_);

    // Stop the previous movement, and start the new one.
    rt::clock().remove(glideTween_);
    glideTween_ = rt::clock().tween(this, glideSeconds, rt::Ease::OutQuad).moveTo(int(to.x), int(to.y)).shared_from_this();

    // While the locust moves, it is half transparent.
    if (!isLocust) return;
    setAlpha(glidingLocustAlpha);
    glideTween_->onComplete([this] { setAlpha(1); });
}

void BoosterCursor::onResize() {
    glideTarget_ = nullptr; // the cell is now at another place of the screen, so the cursor must move there
    moveToCell(cell_);
}

} // namespace hollyfen
