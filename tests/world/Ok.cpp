#include "world/Settings.h"
#include "world/WebLogins.h"

namespace world {
namespace {

constexpr const char* network = "okm";
constexpr const char* refreshTokenNetwork = "okm-refresh";
constexpr int tokenLifetime = 1800; // seconds
constexpr std::size_t maxProfiles = 100;

// Refresh tokens are stored with a network name of their own, so that nobody can use them as access tokens.
std::string issueRefreshToken(World& world, const std::string& id) { return issueToken(world, refreshTokenNetwork, id); }
bool isUnusedRefreshToken(const Value& token) { return token["network"].text() == refreshTokenNetwork && !token.has("revoked"); }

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
// field `code` contains the player's id. Instead of a code, the game can send the refresh token from an earlier login.
//
// This page redirects to itself and passes the result in the query. The game reads the result from the address.
Response connect(World& world, const Request& request) {
    const bool hasResult = request.query.has("access_token") || request.query.has("error");
    if (hasResult) return Response::page("");
    std::string id = request.query["code"];
    Value refreshToken = world.serverData("tokens")[request.query["refresh_token"]];
    if (isUnusedRefreshToken(refreshToken)) {
        refreshToken.set("revoked", true); // each refresh token can be used only once
        id = refreshToken["id"].text();
    }
    if (id.empty()) return Response::redirect(world.url("/ok/connect.php?error=invalid_grant"));
    const std::string token = issueToken(world, network, id);
    return Response::redirect(world.url(fmt::format("/ok/connect.php?access_token={}&uid={}&auth_key={}&refresh_token={}", token,
                                                    id, signingKeyOf(token), issueRefreshToken(world, id))));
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
    const std::int64_t tokenAge = World::now() - world.serverData("tokens")[token]["issued"].longInteger();
    constexpr int roundingTolerance = 1; // `issued` and the current time are rounded to seconds
    const bool hasExpired = tokenAge > tokenLifetime + roundingTolerance;
    if (!me.exists() || hasExpired) return errorRecord(102, "PARAM_SESSION_EXPIRED");
    if (query["sig"] != md5(query.textToSign({"sig", "access_token"}) + signingKeyOf(token)))
        return errorRecord(104, "PARAM_SIGNATURE");
    if (request.name == "friends.get") return idsOfAllFriends(me);
    if (request.name == "friends.getAppUsers") return Value::record({{"uids", idsOfPlayingFriends(world, network, me)}});
    if (request.name == "messages.send" || request.name == "share.addLink") return Value::record({{"id", "1"}});
    if (request.name != "users.getInfo") return errorRecord(3, "METHOD");
    if (split(query["uids"]).size() > maxProfiles) return errorRecord(100, "PARAM");
    return profilesOf(world, network, query["uids"], profile);
}

const Routes routes{
    {"ok", "/ok/site/oauth/authorize", authorize},
    {"ok", "/ok/connect.php", connect},
    {"ok", "/ok/api/fb.do", [](World& world, const Request& request) { return Response::withJson(apiAnswer(world, request)); }}};

} // namespace
} // namespace world
