#include "shop/PackManager.h"

#include "data/Userlevels.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"

namespace hollyfen {
namespace {

void sendDiscountPackStatistics(const rt::Value& data) {
    Connection::sendPacksCommand(rt::Value::record({{"pack_data", rt::json::write(data)}}));
}

} // namespace

PackManager& PackManager::instance() {
    static PackManager manager;
    return manager;
}

void PackManager::update_pack_status(std::string_view counter, int level, std::optional<int> value) {
    rt::Value counters = rt::json::parse(Userlevels::getLevelById(level)["pack_data"].text()).value_or(rt::Value());
    counters.set(counter, value.value_or(counters[counter].integer() + 1));
    Userlevels::savePackRecord(level, counters);
    if (Connection::IS_PACKS_ENABLE) sendDiscountPackStatistics(rt::Value::record({{"level", level}, {"data", counters}}));
}

// Called when the player has continued a lost level at a reduced price. Reports this to the server for its statistics, but each
// action only once until the game is closed. `action`: "pack_40", "pack_50" or "add_moves".
void PackManager::saveUserActions(std::string_view action) {
    if (!Connection::IS_PACKS_ENABLE) return; // the server's settings can disable these reports

    // Find the variable that stores whether this action was already reported.
    bool* isReported = nullptr;
    if (action == "pack_40") isReported = &isBuyPack40;
    if (action == "pack_50") isReported = &isBuyPack50;
    if (action == "add_moves") isReported = &areMovesReported_;
    if (!isReported || *isReported) return; // the action is unknown, or was already reported

    // Report the action.
    *isReported = true;
    sendDiscountPackStatistics(rt::Value::record({{"action", action}}));
}

} // namespace hollyfen
