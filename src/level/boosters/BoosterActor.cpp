#include "level/boosters/BoosterActor.h"

#include "base/Dim.h"
#include "level/BubbleMain.h"
#include "level/boosters/BoosterCursorView.h"
#include "level/field/BubbleField.h"
#include "runtime/display/Stage.h"
#include "toolkit/Root3d.h"
#include "toolkit/effects/SkelObject.h"

namespace hollyfen {

namespace {

struct PlayingBoosters : LevelPart {
    int count = 0;
};

} // namespace

rt::Sprite& boosterLayer() { return Root3d::instance ? Root3d::instance->gameContainer() : rt::stage().content(); }
rt::Point screenPointOf(rt::Point inField) { return BubbleField::getInstance()->convert(inField, boosterLayer()); }
rt::Point screenPointOf(const BubbleCell& cell) { return screenPointOf(cell.getCenterPoint()); }

bool BoosterActor::boosterPlay() { return levelPart<PlayingBoosters>().count > 0; }

void BoosterActor::beginPlay() {
    if (!std::exchange(playing_, true)) ++levelPart<PlayingBoosters>().count;
    BubbleMain::getInstance()->pauseTimeForHelper(true);
}

void BoosterActor::endPlay() {
    if (std::exchange(playing_, false)) --levelPart<PlayingBoosters>().count;
    BubbleMain::getInstance()->pauseTimeForHelper(false);
}

void BoosterActor::holdOrientation() {
    holdsOrientation_ = true;
    Dim::autoOrient = false;
}

void BoosterActor::onLeave() {
    if (holdsOrientation_) Dim::autoOrient = true;
}

void BoosterActor::playOnce(SkelObject& figure, const char* state) {
    BoosterCursorView::morphInto(figure);
    LevelState::present().on(LevelState::END, &figure, &SkelObject::dispose);
    figure.playState(state, [&figure] { figure.dispose(); });
}

} // namespace hollyfen
