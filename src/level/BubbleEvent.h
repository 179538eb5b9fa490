#pragma once

#include "level/field/BubbleActionVO.h"
#include "runtime/data/Event.h"

namespace hollyfen {

class BubbleCell;

// What the engine tells itself, on three dispatchers: the animator's, the field's and the level's.
class BubbleEvent : public rt::Event {
public:
    // On BubbleAnimator::dispatcher().
    static constexpr const char* BUBBLE_ACTION_COMPLETE = "BA_complete";                // a BubbleActionComplete
    static constexpr const char* NEXT_STEP = "next_step";                               // nothing in flight, nothing queued
    static constexpr const char* INGRIDIENT_FALL_COMPLETE = "INGRIDIENT_FALL_COMPLETE"; // `ball` leaves the field
    static constexpr const char* SWAMP_DESTROYED = "SWAMP_DESTROYED";
    // On BubbleField::dispatcher.
    static constexpr const char* DO_MOVE = "do_move";             // a swap was accepted and is about to be played
    static constexpr const char* FIN_DO_STEP = "FIN_DO_STEP";     // the step queue has run empty
    static constexpr const char* REDRAW_CELL = "REDRAW_CELL";     // `cell`
    static constexpr const char* REDRAW_GROUND = "REDRAW_GROUND"; // `cell`
    static constexpr const char* NO_MOVES = "NO_MOVES";
    // On BubbleMain::dispatcher. Data: a number, or a record {Moves or Time, CherryBombs}.
    static constexpr const char* ADD_MOVES = "ADD_MOVES";
    static constexpr const char* ADD_TIME = "ADD_TIME";

    explicit BubbleEvent(std::string type, rt::Value data = {}) : Event(std::move(type), std::move(data)) {}
    BubbleEvent(std::string type, BubbleCell& cell) : Event(std::move(type)), cell(&cell) {}
    BubbleEvent(std::string type, BallPtr ball) : Event(std::move(type)), ball(std::move(ball)) {}

    BubbleCell* cell = nullptr;
    BallPtr ball;
};

// One action of the present pack has ended. `field` names the level it belongs to: a late report never counts for the next one.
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
