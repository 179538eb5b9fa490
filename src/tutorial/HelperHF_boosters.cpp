#include "tutorial/HelperHF.h"

#include "app/Main.h"
#include "base/TimeoutUtil.h"
#include "data/ShopListItems.h"
#include "level/boosters/BoosterLesson.h"
#include "level/field/BubbleField.h"
#include "level/hud/GamePanel.h"

#include <algorithm>

// This file contains the lessons about boosters. Each booster is explained on the level that unlocks it:
// 1. The big arrow points at the booster's button.
// 2. The player moves the booster to a cell. At the right cell, the big arrow points at the button that uses the booster.
namespace hollyfen {

namespace {

constexpr int framesUntilArrow = 4; // delay in units of 1/30 s

struct Hint {
    int booster;
    const char* key;
    bool& wasShown;

    int level() const {
        const auto item = ShopListItems::getInstance().getBoosterById(booster);
        return item ? item->need() : 0;
    }
    void markShown() const {
        wasShown = true;
        HelperHF::savePropertyToSO(key, true);
    }
};
const Hint hints[] = {{ShopListItems::BOOST_LOCUST, "locustInGameHintWasShown", HelperHF::locustInGameHintWasShown},
                      {ShopListItems::BOOST_PICK, "pickInGameHintWasShown", HelperHF::pickInGameHintWasShown},
                      {ShopListItems::BOOST_CAT, "catInGameHintWasShown", HelperHF::catInGameHintWasShown},
                      {ShopListItems::BOOST_PLUS_1, "plusOneInGameHintWasShown", HelperHF::plusOneInGameHintWasShown}};

const Hint* hintOf(int level) {
    const auto hint = std::ranges::find(hints, level, &Hint::level);
    return hint == std::end(hints) ? nullptr : hint;
}

} // namespace

void HelperHF::initBoostersHelper() {
    for (const Hint& hint : hints) {
        hint.wasShown = getPropertyFromSO(hint.key); // read again, because a different player may have logged in
        if (!hint.wasShown && Main::player.level() > hint.level()) hint.markShown();
    }
}

void HelperHF::setBoosterShown(const std::string& id) {
    if (id == std::to_string(ShopListItems::BOOST_PLUS_1))
        std::ranges::find(hints, ShopListItems::BOOST_PLUS_1, &Hint::booster)->markShown();
}

bool HelperHF::wasBoosterTaught(int level) { return hintOf(level) && hintOf(level)->wasShown; }
bool HelperHF::teachesWithoutCells(int level) { return hintOf(level) && hintOf(level)->booster != ShopListItems::BOOST_PICK; }

void HelperHF::addHintToAcceptBoosterBtn() {
    if (GamePanel::instance) GamePanel::instance->acceptBoosterBtnAvailable = true;
    HelperHF* const self = existingInstance();
    if (!self || self->state_ != State::Shown || !self->step_) return;

    // From now on, highlight only the cells on which the player may use the booster.
    std::vector<LessonStep::Cell> targets;
    if (const BoosterLesson* const lesson = BoosterLesson::ofLevel(self->field_->gameData.level))
        for (int row = 0; row < BubbleField::FIELD_SIZE; ++row)
            for (const LessonStep::Cell& piece : LessonStep::piecesOfRow(*self->field_.get(), row))
                if (lesson->allows(self->field_->cellAt(piece.column, row))) targets.push_back(piece);
    self->step_->cells = std::move(targets);
    self->hotItems_ = {{GamePanel::returnAcceptBoosterBtn, true, true}};
    self->cookPosition_ = CookPosition::Hidden;
    self->mayShowBigArrow_ = false;
    self->passesTouches_ = true;
    self->setTouchable(true);
    self->drawnHoles_.reset();
    TimeoutUtil::timeout(self->stepOwner_.get(), framesUntilArrow, [self] {
        self->mayShowBigArrow_ = true;
        self->aimBigArrow();
    });
}

} // namespace hollyfen
