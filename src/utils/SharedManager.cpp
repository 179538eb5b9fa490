#include "utils/SharedManager.h"

#include "data/Utf8.h"
#include "events/BodyEvent.h"
#include "net/Connection.h"
#include "store/Stores.h"
#include "utils/Log.h"

#include <cmath>
#include <set>

namespace hollyfen {
namespace {

std::set<std::string, std::less<>>& opened() {
    static std::set<std::string, std::less<>> names;
    return names;
}

} // namespace

void SharedManager::init() {
    static rt::Owner listener;
    Connection::GLOBAL_DISPATCHER().off(BodyEvent::SAVE_PROGRESS, &listener);
    Connection::GLOBAL_DISPATCHER().on(BodyEvent::SAVE_PROGRESS, &listener, [] { flushData(); });
}

rt::Value SharedManager::getStoreData(std::string_view store) {
    if (!opened().contains(store)) opened().emplace(store);
    return rt::stores().open(store);
}

rt::Value SharedManager::getSetting(std::string_view store, std::string_view key) { return getStoreData(store)[key]; }

void SharedManager::setSetting(std::string_view store, std::string_view key, rt::Value value) { getStoreData(store).set(key, std::move(value)); }

rt::Value SharedManager::getOrSetSettingByDefaultVal(std::string_view store, std::string_view key, rt::Value byDefault) {
    rt::Value data = getStoreData(store);
    if (data.has(key)) return data[key];
    if (!byDefault.exists()) return nullptr;
    data.set(key, byDefault);
    return byDefault;
}

bool SharedManager::hasData(std::string_view store, std::string_view key) { return getStoreData(store).has(key); }

void SharedManager::clear(std::string_view store) {
    if (rt::utf8::lower(store) != "all") return rt::stores().clear(store);
    for (const std::string& name : opened()) rt::stores().clear(name);
}

void SharedManager::flushData() { rt::stores().flush(); }

} // namespace hollyfen
