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
rt::Point pointInBoosterLayer(rt::Point inField) { return BubbleField::getInstance()->convertPoint(inField, boosterLayer()); }
rt::Point pointInBoosterLayer(const BubbleCell& cell) { return pointInBoosterLayer(cell.getCenterPoint()); }

bool BoosterActor::boosterPlay() { return levelPart<PlayingBoosters>().count > 0; }

void BoosterActor::beginPlay() {
    if (!std::exchange(playing_, true)) ++levelPart<PlayingBoosters>().count;
    BubbleMain::getInstance()->pauseTimeForHelper(true);
}

void BoosterActor::endPlay() {
    if (std::exchange(playing_, false)) --levelPart<PlayingBoosters>().count;
    BubbleMain::getInstance()->pauseTimeForHelper(false);
}

void BoosterActor::lockOrientation() {
    locksOrientation_ = true;
    Dim::autoOrient = false;
}

void BoosterActor::onPartEnd() {
    if (locksOrientation_) Dim::autoOrient = true;
}

void BoosterActor::playOnce(SkelObject& figure, const char* state) {
    BoosterCursorView::startFromCursor(figure);
    LevelState::current().on(LevelState::END, &figure, &SkelObject::dispose);
    figure.playState(state, [&figure] { figure.dispose(); });
}

} // namespace hollyfen
