#include "shop/PackManager.h"

#include "data/Userlevels.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"

#include <utility>

namespace hollyfen {
namespace {

void sendPackData(const rt::Value& news) {
    Connection::sendPacksCommand(rt::Value::record({{"pack_data", rt::json::write(news)}}));
}

} // namespace

PackManager& PackManager::instance() {
    static PackManager manager;
    return manager;
}

void PackManager::update_pack_status(std::string_view counter, int level, std::optional<int> value) {
    rt::Value record = rt::json::parse(Userlevels::getLevelById(level)["pack_data"].text()).value_or(rt::Value());
    record.set(counter, value.value_or(record[counter].integer() + 1));
    Userlevels::savePackRecord(level, record);
    if (Connection::IS_PACKS_ENABLE) sendPackData(rt::Value::record({{"level", level}, {"data", record}}));
}

void PackManager::saveUserActions(std::string_view action) {
    const std::pair<std::string_view, bool*> marks[] = {
        {"pack_40", &isBuyPack40}, {"pack_50", &isBuyPack50}, {"add_moves", &areMovesAdded_}};
    if (!Connection::IS_PACKS_ENABLE) return;
    for (const auto& [name, mark] : marks)
        if (name == action && !std::exchange(*mark, true)) sendPackData(rt::Value::record({{"action", action}}));
}

} // namespace hollyfen
