#include "server/Connection.h"

#include "analytics/notifications/APN.h"
#include "assets/Res.h"
#include "base/SharedManager.h"
#include "base/log/Log.h"
#include "data/LocationList.h"
#include "data/SeedPacksList.h"
#include "data/ShopListItems.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Json.h"
#include "server/NetworkChecker.h"
#include "social/networks/FBMNetwork.h"

#include <stdexcept>
#include <string_view>

namespace hollyfen {
namespace {

rt::Value parseRecord(const std::string& json) { return rt::json::parse(json).value_or(rt::Value::record()); }

// An address in the configuration, and the variable that stores this address. If the configuration does not contain the address,
// the variable keeps its value.
struct ServerAddress {
    // `group`: the record in the configuration that contains the member `name`. Empty: `name` is at the top level.
    std::string_view group, name;
    std::string* storedUrl;
};

// Stores which features are switched on, for the next start of the game.
void writeFeatureSettings() {
    SharedManager::setSetting(SharedManager::KEY_COOKIES, Connection::IS_PACKS, Connection::IS_PACKS_ENABLE);
    SharedManager::setSetting(SharedManager::KEY_COOKIES, Connection::IS_QUESTS, Connection::IS_QUESTS_ENABLE);
}

} // namespace

// Applies the game's configuration. In spite of its name, this function does not only read the servers' addresses (URLs). The
// configuration also says which features of the game are switched on.
//
// Called at the start of the game: first for the configuration that comes with the game, then for a newer one from a server.
void Connection::getUrlsFromJson(const rt::Value& config) {
    if (!config.isRecord()) throw std::runtime_error("The server addresses are not a JSON record");
    Log::i("[Connection] getUrlsFromJson :: version", config["version"].text("NO"));

    // There are two VIP subscriptions, an old one and a new one. The shop sells only one of them. If the configuration chooses
    // the new one, store this on the device. The shop then sells the new one for good: no configuration can switch back to the
    // old one.
    if (config["is_new_vip"] == rt::Value(true)) SharedManager::setSetting(IS_NEW_VIP, "vip", true);

    // Switch two features on or off: the statistics about discount packs, and the quests.
    if (const rt::Value switches = config["functionality"]; switches.isRecord()) {
        IS_PACKS_ENABLE = switches["is_enable_custom_packs"] == rt::Value(true);
        IS_QUESTS_ENABLE = switches["is_enable_quests"] == rt::Value(true);
        writeFeatureSettings();
        Log::i("[Connection] getUrlsFromJson :: packs", IS_PACKS_ENABLE, "quests", IS_QUESTS_ENABLE);
    }

    // Read the addresses of the servers.
    readUrls(config);

    // The server for push messages may have a new address now. So send it the token with which it can reach this device.
    APN::sendPushToken();
}

// Called at the start of the game, and when a server has sent a new configuration. Copies the addresses of all servers from the
// configuration into the game's variables. If an address is missing, its variable keeps the old value.
void Connection::readUrls(const rt::Value& config) {
    // Where to find each address in the configuration, and the variable for it. Example: the first address is
    // config["store_links"]["android_int"]. The order does not matter.
    const ServerAddress addresses[] = {
        {"store_links", "android_int", &STORE_LINK},
        {"soc", "ok", &SOCIAL_BACKEND_OK},
        {"soc", "mm", &SOCIAL_BACKEND_MM},
        {"soc", "vk", &SOCIAL_BACKEND_VK},
        {"soc", "fb", &SOCIAL_BACKEND_FB},
        {"", "mobile", &MOBILE_BACKEND},
        {"soc_connections", "mm", &MM_CONNECT_URL},
        {"soc_connections", "ok", &OK_CONNECT_URL},
        {"", "posts", &POSTS_IMAGES_URL},
        {"", "okMobileShare", &OK_MOBILE_SHARE_URL},
        {"", "token", &PUSH_TOKEN_URL},
        {"", "verifyPurchase", &VERIFY_PURCHASE},
        {"", "localpush", &LOCALPUSH_URL},
        {"", "log", &REPORT_URL},
        {"og", "fb_action_url", &FBMNetwork::FB_ACTION_URL},
    };

    // Copy the addresses. An empty address means that the game must no longer use this server.
    for (const ServerAddress& each : addresses) {
        const rt::Value group = each.group.empty() ? config : config[each.group], url = group[each.name];
        if (!url.isText()) continue;
        const bool isSwitchedOff = url.text().empty() && !each.storedUrl->empty();
        if (isSwitchedOff) Log::w("[Connection] switched off by the host ::", each.group, each.name);
        *each.storedUrl = url.text();
    }

    // Copy the support's e-mail addresses, the game's id at Facebook, and the address for checking the internet connection.
    if (const rt::Value emails = config["support_maillist_android_int"]; emails.isRecord()) REPORT_EMAILS_LIST = emails;
    if (const rt::Value id = config["social"]["fbm"]["id"]; id.isText()) FBMNetwork::APP_ID = id.text();
    if (config["internet"].isText() || config["internet_static"].isText())
        NetworkChecker::getInstance().setPingUrl(pingUrl(config));
}

std::string Connection::pingUrl(const rt::Value& config) {
    const rt::Value staticFileUrl = config["internet_static"], url = config["internet"];
    if (staticFileUrl.isText() && !staticFileUrl.text().empty()) return staticFileUrl.text();
    return url.isText() ? url.text() : "";
}

// Called once when the game starts. Reads the data that comes with the game.
void Connection::initFromJSONs() {
    // The addresses of the servers. If they are invalid, `runGuarded` logs the error, and the game continues.
    rt::runGuarded("embedded server addresses", [] { getUrlsFromJson(rt::json::parse(Res::mob_urls).value_or(rt::Value())); });

    // The packs of gold ("seeds") that the player can buy, and the locations on the map.
    SeedPacksList::initList(parseRecord(Res::seed_packs));
    LocationList::getInstance().initList(parseRecord(Res::locations));

    // The items in the shop. The file contains them as a record, but `initList` needs a list.
    rt::Value items = rt::Value::list();
    const rt::Value boosters = parseRecord(Res::boosters);
    for (const auto& [id, item] : boosters.members()) items.push(item);
    ShopListItems::getInstance().initList(items);
}

} // namespace hollyfen
