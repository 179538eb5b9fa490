#pragma once

#include "level/field/BubbleActionVO.h"
#include "runtime/data/Event.h"

namespace hollyfen {

class BubbleCell;

// Internal events of a level. They are sent on the dispatchers of the animator, the field and the level.
class BubbleEvent : public rt::Event {
public:
    // -- Sent on BubbleAnimator::dispatcher()
    static constexpr const char* BUBBLE_ACTION_COMPLETE = "BA_complete"; // sent as a BubbleActionComplete
    static constexpr const char* NEXT_STEP = "next_step";                // the animator has no running and no queued actions
    // `ball` is the ingredient that leaves the field.
    static constexpr const char* INGRIDIENT_FALL_COMPLETE = "INGRIDIENT_FALL_COMPLETE";
    static constexpr const char* SWAMP_DESTROYED = "SWAMP_DESTROYED";
    // -- Sent on BubbleField::dispatcher
    static constexpr const char* DO_MOVE = "do_move";             // a swap was accepted and is about to be played
    static constexpr const char* FIN_DO_STEP = "FIN_DO_STEP";     // the step queue is empty
    static constexpr const char* REDRAW_CELL = "REDRAW_CELL";     // `cell`: the cell to redraw
    static constexpr const char* REDRAW_GROUND = "REDRAW_GROUND"; // `cell`: the cell whose ground must be redrawn
    static constexpr const char* NO_MOVES = "NO_MOVES";
    // -- Sent on BubbleMain::dispatcher
    // data: the number of extra moves or seconds, or a record {Moves or Time, CherryBombs}. `CherryBombs` is the number of extra
    // turns for each cherry bomb.
    static constexpr const char* ADD_MOVES = "ADD_MOVES";
    static constexpr const char* ADD_TIME = "ADD_TIME";

    explicit BubbleEvent(std::string type, rt::Value data = {}) : Event(std::move(type), std::move(data)) {}
    BubbleEvent(std::string type, BubbleCell& cell) : Event(std::move(type)), cell(&cell) {}
    BubbleEvent(std::string type, BallPtr ball) : Event(std::move(type)), ball(std::move(ball)) {}

    BubbleCell* cell = nullptr;
    BallPtr ball;
};

// One action of the animator's current batch has ended. `field` is the field on which it ran, so that a late event is not counted
// for the next level.
class BubbleActionComplete : public rt::Event {
public:
    BubbleActionComplete(rt::OwnerRef field, BubblePosition at, BallPtr obj, BubbleAction actionType, std::string debug = {})
        : Event(BubbleEvent::BUBBLE_ACTION_COMPLETE), field(std::move(field)), at(at), obj(std::move(obj)),
          actionType(actionType), debug(std::move(debug)) {}
    rt::OwnerRef field;
    BubblePosition at;
    BallPtr obj;
    BubbleAction actionType;
    std::string debug;
};

} // namespace hollyfen
