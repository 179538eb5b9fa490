#include "level/field/BubbleActionVO.h"

namespace hollyfen {

namespace {

std::string jsonOf(const std::optional<BubblePosition>& position) {
    if (!position) return "null";
    return "{\"x\":" + std::to_string(position->x) + ",\"y\":" + std::to_string(position->y) + "}";
}

} // namespace

// Returns the name of an action for the log. An action is a change of the field, for example a moving piece.
const char* textOf(BubbleAction action) {
    switch (action) {
    case BubbleAction::ADD: return "add";
    case BubbleAction::MOVE: return "move";
    case BubbleAction::COLLECT: return "collect";
    case BubbleAction::UPGRADE_CELL: return "upgradeCell";
    case BubbleAction::TRANSFORM: return "transform";
    case BubbleAction::JUMP: return "jump";
    case BubbleAction::CHECK: return "check";
    }
    return "";
}

// Returns a text that says why the field has changed, for example because of a match.
const char* textOf(BubbleActionReason reason) {
    switch (reason) {
    case BubbleActionReason::NONE: return "";
    case BubbleActionReason::AFFECTED_BY_SUPERPOWER: return "affectedBySuperpower";
    case BubbleActionReason::FALLDOWN: return "falldown";
    case BubbleActionReason::MATCH: return "match";
    }
    return "";
}

std::string BubbleActionVO::toString() const {
    return std::string("{\"actionType\":\"") + textOf(actionType) + "\",\"from\":" + jsonOf(from) + ",\"to\":" + jsonOf(to) + "}";
}

} // namespace hollyfen
