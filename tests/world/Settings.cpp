#include "world/Settings.h"

#include "world/World.h"

namespace world {
namespace {

// The server settings for tests. "@" stands for the address of the simulated servers. Missing settings come from
// data/servers.json.
constexpr const char* settings = R"({
  "version": "2",
  "remote_config": "@/tb2/server_mobile/assets_mobile/config_prod.json",
  "internet": "@/ping.txt",
  "internet_static": "@/ping.txt",
  "is_new_vip": true,

  "soc": {"fb": "@/game/fbm", "vk": "@/game/vkm", "ok": "@/game/okm", "mm": "@/game/mmm"},
  "mobile": "@/mobile",

  "verifyPurchase": "@/verify",

  "log": "@/collect/log",
  "token": "@/collect/token",
  "loadingmetrics": {"autologurl": "@/collect/autolog"},
  "analytics": {"app_start": "@/collect/track_app_start", "partner": {}},

  "soc_connections": {"ok": "@/ok/connect.php", "mm": "@/mm/mmAuth.php"},
  "social": {
    "fbm": {"id": "100000000000001", "namespace": "make_believe", "group": "@/pages/group", "app": "@/pages/make_believe"},
    "vkm": {"id": "1000001", "oauth": "@/vk/oauth", "api": "@/vk/api", "site": "@/vk/site", "group": "@/pages/club10000001",
            "app": "@/pages/app1000001"},
    "okm": {"id": "100000001", "site": "@/ok/site", "api": "@/ok/api", "group": "@/pages/group/10000000000001"},
    "mmm": {"id": "100001", "connect": "@/mm/connect", "api": "@/mm/api", "site": "@/pages", "group": ""}
  },
  "og": {"fb_action_url": "@/pages/data/og/object.php"},
  "posts": "@/pictures/posts/",
  "okMobileShare": "@/pages/share",
  "store_links": {"android_int": "@/pages/store?id=hollyfen"}
})";

const Routes routes{
    {"probe", "/ping.txt", [](World&, const Request&) { return Response{"1"}; }},
    {"config", "/tb2/server_mobile/assets_mobile/config_prod.json",
     [](World& world, const Request&) {
         Value publicSettings = world.serverSettings().copy();
         // This response simulates a public file, which must not contain secret keys. So leave out the two members of the
         // settings that can contain keys.
         for (const char* member : {"social", "analytics"}) publicSettings.remove(member);
         return Response::withJson(publicSettings);
     }},
    {"pages", "/pages/", [](World&, const Request&) { return Response::page("<h1>This page is make-believe.</h1>"); }},
};

} // namespace

Value World::serverSettings() {
    const auto locked = lock();
    if (serverSettings_.isRecord()) return serverSettings_;
    // Replace each "@" at the beginning of a setting by the address of the simulated servers.
    const std::string address = "\"" + url();
    std::string text = settings;
    for (std::size_t at = text.find("\"@"); at != text.npos; at = text.find("\"@", at + 1)) text.replace(at, 2, address);
    serverSettings_ = parseJson(text);
    serverSettings_["social"].set("auth_key", keys::signingKey);
    serverSettings_["social"]["okm"].set("public_key", keys::okPublicKey);
    serverSettings_["social"]["mmm"].set("private_key", keys::mailPrivateKey);
    return serverSettings_;
}

} // namespace world
