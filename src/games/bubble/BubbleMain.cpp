/*
 * Holds the clock, game data and field of one level. created() builds them with moves disabled,
 * and init() then connects the move counter and sets the time left. Leaving the stage and
 * dispose() both end in destructor(), whose work is done once.
 */
#include "games/bubble/BubbleMain.h"

#include "games/bubble/BubbleBackground.h"
#include "games/bubble/BubbleField.h"
#include "games/bubble/BubbleFieldMask.h"

// Not built yet.
namespace hollyfen {

namespace {
rt::Weak<BubbleMain> present;
}

BubbleMain::BubbleMain(rt::Value start) : start_(std::move(start)) {}
BubbleMain::~BubbleMain() = default;
BubbleMain* BubbleMain::getInstance() { return present.get(); }

// Before a level has its clock, and after its teardown, callers get the global clock instead.
rt::Clock& BubbleMain::levelClock() { return present && present->clock_ ? *present->clock_ : rt::clock(); }

void BubbleMain::created() {
    present = this;
    clock_ = std::make_shared<rt::Clock>();
    rt::clock().add(std::static_pointer_cast<rt::Animatable>(clock_));
    gdata = std::make_shared<Game>(start_);
    field_ = add(rt::make<BubbleField>(*gdata));
    field_->disableMove(true);
    field_->setPosition(FIELD_X, FIELD_Y);
    on(REMOVED_FROM_STAGE, this, &BubbleMain::destructor);
}

void BubbleMain::init() {
    field_->dispatcher.on(BubbleEvent::DO_MOVE, this, &BubbleMain::onDoMove);
    gdata->setTimeLeft(gdata->timeLimit);
}

void BubbleMain::showGameTypeMessage() { field_->assurePossibleMoves(); } // the start may have found no arrangement with a move
void BubbleMain::onDoMove() { ++gdata->moves; }
void BubbleMain::redrawBubbleFieldMask() {}
std::string BubbleMain::getDump() const { return {}; }

void BubbleMain::destructor() {
    if (std::exchange(destructed_, true)) return;
    field_->stopGame();
    field_->dispose();
    field_ = nullptr;
    // The field holds a reference to the game data and still uses it during its own teardown, so
    // the data is let go after the field.
    gdata = nullptr;
    clock_->purge();
    rt::clock().remove(*clock_);
    clock_ = nullptr;
}

void BubbleMain::dispose() {
    if (disposed()) return;
    destructor();
    Sprite::dispose();
}

} // namespace hollyfen
