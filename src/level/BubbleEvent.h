#pragma once

#include "level/field/BubbleActionVO.h"
#include "runtime/data/Event.h"

namespace hollyfen {

class BubbleCell;

// Events that the classes of a level send to each other. The headings below name the dispatcher on which each event is sent.
class BubbleEvent : public rt::Event {
public:
    // -- Sent on BubbleAnimator::dispatcher()

    // BUBBLE_ACTION_COMPLETE is always sent as an object of the class BubbleActionCompleteEvent.
    static constexpr const char* BUBBLE_ACTION_COMPLETE = "BA_complete";
    static constexpr const char* NEXT_STEP = "next_step"; // the animator has completed all running and queued actions
    // An ingredient has reached an exit and leaves the field. `ball` is this ingredient.
    static constexpr const char* INGRIDIENT_FALL_COMPLETE = "INGRIDIENT_FALL_COMPLETE";
    static constexpr const char* SWAMP_DESTROYED = "SWAMP_DESTROYED";
    // -- Sent on BubbleField::dispatcher
    static constexpr const char* DO_MOVE = "do_move";         // the player has made a valid swap; the pieces start to move now
    static constexpr const char* FIN_DO_STEP = "FIN_DO_STEP"; // the field has executed all queued steps of the turn
    static constexpr const char* REDRAW_CELL = "REDRAW_CELL"; // `cell` must be redrawn
    static constexpr const char* REDRAW_GROUND = "REDRAW_GROUND"; // the ground of `cell` must be redrawn
    static constexpr const char* NO_MOVES = "NO_MOVES";
    // -- Sent on BubbleMain::dispatcher

    // The player receives extra moves. Data: the number of moves, or a record {Moves, CherryBombs}. `CherryBombs` is the number
    // of turns added to the countdown of each cherry bomb.
    static constexpr const char* ADD_MOVES = "ADD_MOVES";
    // The player receives extra time. Data: the number of seconds, or a record {Time, CherryBombs}. `CherryBombs` is the number
    // of turns added to the countdown of each cherry bomb.
    static constexpr const char* ADD_TIME = "ADD_TIME";

    explicit BubbleEvent(std::string type, rt::Value data = {}) : Event(std::move(type), std::move(data)) {}
    BubbleEvent(std::string type, BubbleCell& cell) : Event(std::move(type)), cell(&cell) {}
    BubbleEvent(std::string type, BallPtr ball) : Event(std::move(type)), ball(std::move(ball)) {}

    BubbleCell* cell = nullptr;
    BallPtr ball;
};

// Reports that an action of a piece has ended, for example its fall into a cell.
class BubbleActionCompleteEvent : public rt::Event {
public:
    BubbleActionCompleteEvent(rt::OwnerRef field, BubblePosition at, BallPtr obj, BubbleAction actionType, std::string debug = {})
        : Event(BubbleEvent::BUBBLE_ACTION_COMPLETE), field(std::move(field)), pos(at), piece(std::move(obj)),
          actionType(actionType), debugText(std::move(debug)) {}
    rt::OwnerRef field; // the piece's field; the animator ignores events from the field of a closed level
    BubblePosition pos;
    BallPtr piece;
    BubbleAction actionType;
    std::string debugText;
};

} // namespace hollyfen
