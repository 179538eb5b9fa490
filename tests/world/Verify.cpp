#include "world/People.h"

// Simulates the server that checks the receipts of purchases. The server also adds bought spins of the wheel of fortune to the
// account.
namespace world {
namespace {

Response checkReceipt(World& world, const Request& request) {
    const Fields& form = request.form;
    Value order = world.serverData("orders")[form["order_id"]];
    const bool genuine =
        order.exists() && order["receipt"].text() == form["receipt"] && order["product_id"].text() == form["product_id"];
    if (request.method != "POST" || !genuine) return Response::withJson(Value::record({{"status", "invalid"}}));
    const bool wasVerified = order["verified"].boolean();
    order.set("verified", true);
    if (!wasVerified && form["product_id"].ends_with(".wheel"))
        addAmount(account(world, form["social"], form["user_id"]), "paid_spins", 1);
    return Response::withJson(Value::record(
        {{"status", wasVerified ? "restored" : "ok"}, {"order_id", order["order_id"]}, {"product_id", order["product_id"]}}));
}

const Routes routes{{"verify", "/verify", checkReceipt}};

} // namespace
} // namespace world
