#pragma once

#include "runtime/data/Event.h"

namespace hollyfen {

// Sent on BubbleMain::dispatcher between two moves. Each event starts the next mechanic of the level, such as the spiders.
// BubbleField_afterMove.cpp lists the mechanics in their order.
class AfterMoveMechanicEvent : public rt::Event {
public:
    static constexpr const char* START = "afterMoveStart";
    static constexpr const char* SPIDERS_COMPLETE = "spidersComplete";
    static constexpr const char* SNOWBALL_COMPLETE = "snowballComplete";
    static constexpr const char* SWAMP_COMPLETE = "swampComplete";
    static constexpr const char* SAND_WORM_COMPLETE = "sandwormComplete";
    static constexpr const char* SNAILS_COMPLETE = "snailsComplete";
    static constexpr const char* EXTRA_HERBAL_COMPLETE = "extraHerbalComplete";
    static constexpr const char* MEGA_HARVEST_COMPLETE = "megaHarvestComplete";
    static constexpr const char* SPAWN_BUG = "spawnBug";
    static constexpr const char* MOVE_BUG = "moveBug";
    static constexpr const char* PIZZA_ROTATE = "pizzaRotate";
    static constexpr const char* CHERRYBOMBS_UPDATE_COMPLETE = "cherryBombsUpdateComplete";
    // A clearer name for this event. It is sent when the pizzas have rotated. The cherry bombs were updated earlier.
    static constexpr const char* PIZZA_ROTATE_COMPLETE = CHERRYBOMBS_UPDATE_COMPLETE;

    explicit AfterMoveMechanicEvent(std::string type) : Event(std::move(type)) {}
};

} // namespace hollyfen
