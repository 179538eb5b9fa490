#include "runtime/store/Files.h"
#include "world/Modules.h"

// Simulates the device's store. `world.serverData("orders")` contains all paid orders. The member `finished` is true after the
// game has finished the order.
namespace world {
namespace {

// A product is a spin of the wheel of fortune, or a pack of gold. The last part of a pack's product id is the id of the pack.
// Returns an absent value if there is no such product.
Value productOf(const std::string& id) {
    double price = id.ends_with(".wheel") ? 0.99 : 0;
    const std::string packId = id.substr(id.rfind('_') + 1);
    const Value packs = parseJson(rt::programFiles().read("data/coin_packs.json").value_or(""));
    for (const auto& [place, pack] : packs.members())
        if (pack["id"].text() == packId) price = pack["price"].number();
    if (price == 0) return {};
    return Value::record({{"id", id}, {"price", price}, {"price_text", fmt::format("${:.2f}", price)}, {"currency", "USD"}});
}

Value products(const Value& ids) {
    Value found = Value::list();
    for (const Value& id : ids.items())
        if (const Value product = productOf(id.text()); product.exists()) found.push(product);
    return found;
}

Value unfinishedOrders(World& world) {
    const Value orders = world.serverData("orders");
    Value open = Value::list();
    for (const auto& [id, order] : orders.members())
        if (!order["finished"].boolean()) open.push(order);
    return open;
}

void buy(const ModuleCall& call) {
    const Value product = call.arguments[0], open = unfinishedOrders(call.world);
    const auto refuse = [&](const char* event, const char* why) {
        call.report(event, Value::record({{"product_id", product}, {"error", why}}));
    };
    if (call.outcome() == "cancel") return refuse("canceled", "The player has closed the payment.");
    if (call.outcome() == "fail") return refuse("failed", "The payment was declined.");
    if (!productOf(product.text()).exists()) return refuse("failed", "There is no such product.");
    for (const Value& order : open.items())
        if (order["product_id"] == product) return refuse("failed", "This product is owned already.");

    Value orders = call.world.serverData("orders");
    const std::string id = fmt::format("order-{}", orders.size() + 1);
    orders.set(id,
               Value::record({{"order_id", id}, {"product_id", product}, {"receipt", "receipt-" + md5(id + product.text())}}));
    // If a test has chosen the result "silent" for this purchase, report() does nothing. The game then receives the order only
    // when it asks for unfinished orders.
    call.report("purchased", orders[id]);
}

} // namespace

Value handleStoreCall(const ModuleCall& call) {
    const std::string& function = call.function;
    if (function == "start") call.report(call.outcome() == "ok" ? "started" : "failed");
    if (function == "products") call.report("products", call.outcome() == "ok" ? products(call.arguments) : Value::list());
    if (function == "buy") buy(call);
    if (function == "restore") call.report("restored", unfinishedOrders(call.world));
    if (function == "finish" && call.outcome() == "ok")
        call.world.serverData("orders")[call.arguments[0].text()].set("finished", true);
    return {};
}

} // namespace world
