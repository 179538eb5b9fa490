#include "world/World.h"

// Simulates the servers that collect analytics, logs and push tokens. They accept every request.
namespace world {
namespace {

Response confirmReceipt(World&, const Request&) { return {"1"}; }

const Routes routes{
    {"events", "/collect/events/", confirmReceipt},
    {"starts", "/collect/track_app_start", confirmReceipt},
    {"partner", "/collect/partner/", confirmReceipt},
    {"logs", "/collect/autolog", confirmReceipt},
    {"logs", "/collect/log", confirmReceipt},
    {"push", "/collect/token", confirmReceipt},
    {"push", "/collect/localpush",
     [](World& world, const Request&) { return Response::withJson(world.serverData("localpush")); }},
};

} // namespace
} // namespace world
