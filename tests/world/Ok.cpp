#include "world/Settings.h"
#include "world/WebLogins.h"

namespace world {
namespace {

constexpr const char* network = "okm";
constexpr const char* refreshTokenNetwork = "okm-refresh"; // refresh tokens are stored under this network name
constexpr int tokenLifetime = 1800;                        // seconds
constexpr std::size_t maxProfiles = 100;

std::string signingKeyOf(const std::string& token) { return "secret-" + md5(token); }

Response authorize(World& world, const Request& request) {
    const std::string page = world.url("/ok/connect.php");
    if (request.query["client_id"] != world.serverSettings()["social"][network]["id"].text() ||
        request.query["redirect_uri"] != page)
        return Response::redirect(page + "?error=application");
    return loginPage(world, network, "OK", page + "?code=" + idOfNextPlayerToLogIn(world, network),
                     page + "?error=access_denied");
}

// Simulates the page connect.php, which is on the game's own server and not on a server of the social network "OK". The query's
// field `code` contains the player's id.
Response connect(World& world, const Request& request) {
    if (request.query.has("access_token") || request.query.has("error")) return Response::page("");
    std::string id = request.query["code"];
    if (Value old = world.serverData("tokens")[request.query["refresh_token"]];
        old["network"].text() == refreshTokenNetwork && !old.has("revoked")) {
        old.set("revoked", true);
        id = old["id"].text();
    }
    if (id.empty()) return Response::redirect(world.url("/ok/connect.php?error=invalid_grant"));
    const std::string token = issueToken(world, network, id);
    return Response::redirect(world.url(fmt::format("/ok/connect.php?access_token={}&uid={}&auth_key={}&refresh_token={}", token,
                                                    id, signingKeyOf(token), issueToken(world, refreshTokenNetwork, id))));
}

Value profile(const World& world, const Value& person) {
    return Value::record({{"uid", person["id"]},
                          {"pic_1", photoUrlOf(world, person)},
                          {"gender", person["female"].boolean() ? "female" : "male"},
                          {"birthday", birthdayOf(person, "{2}-{1:02}-{0:02}")}});
}

Value apiAnswer(World& world, const Request& request) {
    const Fields& query = request.query;
    const std::string token = query["access_token"];
    const Value me = tokenOwner(world, network, token);
    if (query["application_key"] != keys::okPublicKey) return errorRecord(101, "PARAM_API_KEY");
    if (!me.exists() || World::now() - world.serverData("tokens")[token]["issued"].longInteger() > tokenLifetime + 1)
        return errorRecord(102, "PARAM_SESSION_EXPIRED");
    if (query["sig"] != md5(query.textToSign({"sig", "access_token"}) + signingKeyOf(token)))
        return errorRecord(104, "PARAM_SIGNATURE");
    if (request.name == "friends.get") return friendIdList(world, network, me, false);
    if (request.name == "friends.getAppUsers") return Value::record({{"uids", friendIdList(world, network, me, true)}});
    if (request.name == "messages.send" || request.name == "share.addLink") return Value::record({{"id", "1"}});
    if (request.name != "users.getInfo") return errorRecord(3, "METHOD");
    return split(query["uids"]).size() > maxProfiles ? errorRecord(100, "PARAM")
                                                     : profilesOf(world, network, query["uids"], profile);
}

const Routes routes{
    {"ok", "/ok/site/oauth/authorize", authorize},
    {"ok", "/ok/connect.php", connect},
    {"ok", "/ok/api/fb.do", [](World& world, const Request& request) { return Response::withJson(apiAnswer(world, request)); }}};

} // namespace
} // namespace world
