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

struct BoosterHint {
    int booster;
    const char* key;
    bool& wasShown;

    int unlockLevel() const {
        const auto item = ShopListItems::getInstance().getBoosterById(booster);
        return item ? item->unlockLevel() : 0;
    }
    void markShown() const {
        wasShown = true;
        HelperHF::savePropertyToSO(key, true);
    }
};
const BoosterHint boosterHints[] = {
    {ShopListItems::BOOST_LOCUST, "locustInGameHintWasShown", HelperHF::locustInGameHintWasShown},
    {ShopListItems::BOOST_PICK, "pickInGameHintWasShown", HelperHF::pickInGameHintWasShown},
    {ShopListItems::BOOST_CAT, "catInGameHintWasShown", HelperHF::catInGameHintWasShown},
    {ShopListItems::BOOST_PLUS_1, "plusOneInGameHintWasShown", HelperHF::plusOneInGameHintWasShown}};

const BoosterHint* boosterHintForLevel(int level) {
    const auto hint = std::ranges::find(boosterHints, level, &BoosterHint::unlockLevel);
    return hint == std::end(boosterHints) ? nullptr : hint;
}

} // namespace

void HelperHF::initBoostersHelper() {
    for (const BoosterHint& hint : boosterHints) {
        hint.wasShown = getPropertyFromSO(hint.key); // read again, because a different player may have logged in
        if (!hint.wasShown && Main::player.level() > hint.unlockLevel()) hint.markShown();
    }
}

void HelperHF::setBoosterShown(const std::string& id) {
    if (id == std::to_string(ShopListItems::BOOST_PLUS_1))
        std::ranges::find(boosterHints, ShopListItems::BOOST_PLUS_1, &BoosterHint::booster)->markShown();
}

bool HelperHF::wasBoosterTaught(int level) { return boosterHintForLevel(level) && boosterHintForLevel(level)->wasShown; }
bool HelperHF::startsWithoutActiveCell(int level) {
    return boosterHintForLevel(level) && boosterHintForLevel(level)->booster != ShopListItems::BOOST_PICK;
}

void HelperHF::addHintToAcceptBoosterBtn() {
    if (GamePanel::instance) GamePanel::instance->acceptBoosterBtnAvailable = true;
    HelperHF* const self = existingInstance();
    if (!self || self->state_ != State::Shown || !self->step_) return;

    // From now on, highlight only the cells on which the player may use the booster.
    std::vector<LessonStep::Cell> targets;
    if (const BoosterLesson* const lesson = BoosterLesson::ofLevel(self->field_->gameData.level))
        for (int row = 0; row < BubbleField::FIELD_SIZE; ++row)
            for (const LessonStep::Cell& piece : LessonStep::piecesOfRow(*self->field_.get(), row))
                if (lesson->isAllowedCell(self->field_->cellAt(piece.column, row))) targets.push_back(piece);
    self->step_->cells = std::move(targets);
    self->hotItems_ = {{GamePanel::returnAcceptBoosterBtn, true, true}};
    self->cookPosition_ = CookPosition::Hidden;
    self->mayShowBigArrow_ = false;
    self->passesTouches_ = true;
    self->setTouchable(true);
    self->drawnHoles_.reset();
    TimeoutUtil::callAfterFrames(self->stepOwner_.get(), framesUntilArrow, [self] {
        self->mayShowBigArrow_ = true;
        self->aimBigArrow();
    });
}

} // namespace hollyfen
