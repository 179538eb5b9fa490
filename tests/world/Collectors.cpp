#include "world/World.h"

// Simulates the servers that collect analytics, logs and push tokens. They accept every request.
namespace world {
namespace {

Response thanks(World&, const Request&) { return {"1"}; }

const Routes routes{
    {"events", "/collect/events/", thanks},
    {"starts", "/collect/track_app_start", thanks},
    {"partner", "/collect/partner/", thanks},
    {"logs", "/collect/autolog", thanks},
    {"logs", "/collect/log", thanks},
    {"push", "/collect/token", thanks},
    {"push", "/collect/localpush", [](World& world, const Request&) { return Response::json(world.state("localpush")); }},
};

} // namespace
} // namespace world
