#include "world/Settings.h"
#include "world/WebLogins.h"

namespace world {
namespace {

constexpr const char* network = "mmm";

Response authorize(World& world, const Request& request) {
    const std::string success = world.url("/mm/connect/oauth/success.html");
    if (request.query["client_id"] != world.serverSettings()["social"][network]["id"].text() ||
        request.query["redirect_uri"] != success)
        return Response::redirect(success + "#error=invalid_client");
    return loginPage(world, network, "Mail.ru", world.url("/mm/connect/oauth/grant"), success + "#error=access_denied");
}

Response grant(World& world, const Request&) {
    const std::string id = idOfNextPlayerToLogIn(world, network);
    return Response::redirect(
        world.url("/mm/connect/oauth/success.html#access_token=" + issueToken(world, network, id) + "&x_mailru_vid=" + id));
}

// Simulates the page mmAuth.php, which is on the game's own server and not on a server of Mail.ru.
Response exchangeToken(World& world, const Request& request) {
    const bool isValid = tokenOwner(world, network, request.query["access_token"]).exists();
    return Response::withJson(Value::record({{"auth_key", isValid ? "secret-key-of-the-game" : ""}}));
}

Value profile(const World& world, const Value& person) {
    return Value::record({{"uid", person["id"]},
                          {"pic_50", photoUrlOf(world, person)},
                          {"sex", int(person["female"].boolean())},
                          {"birthday", birthdayOf(person, "{:02}.{:02}.{}")}});
}

Response errorResponse(int code, const char* message) {
    Response response = Response::withJson(Value::record({{"error", errorRecord(code, message)}}));
    response.status = 400;
    return response;
}

Response answerApiRequest(World& world, const Request& request) {
    const Fields& query = request.query;
    const Value me = tokenOwner(world, network, query["session_key"]);
    if (!me.exists()) return errorResponse(102, "Authorization failed");
    if (query["sig"] != md5(me["id"].text() + query.textToSign({"sig"}) + keys::mailPrivateKey))
        return errorResponse(104, "Incorrect signature");
    if (request.name == "users.getInfo") return Response::withJson(profilesOf(world, network, query["uids"], profile));
    if (request.name == "messages.post") return Response::withJson(Value::record({{"id", "1"}}));
    if (request.name == "friends.get") return Response::withJson(idsOfAllFriends(me));
    if (request.name == "friends.getAppUsers") return Response::withJson(idsOfPlayingFriends(world, network, me));
    return errorResponse(2, "Unknown method");
}

Response share(World& world, const Request& request) {
    const bool hasShared = request.query.has("success"); // the link "ok" of the page below leads to this address
    if (hasShared) return Response::page("");
    return choicePage("Mail.ru", request.query["description"], world.url("/mm/connect/share?success"), {});
}

const Routes routes{{"mm", "/mm/connect/oauth/authorize", authorize},
                    {"mm", "/mm/connect/oauth/grant", grant},
                    {"mm", "/mm/connect/oauth/success.html", [](World&, const Request&) { return Response::page(""); }},
                    {"mm", "/mm/mmAuth.php", exchangeToken},
                    {"mm", "/mm/api/platform/api", answerApiRequest},
                    {"mm", "/mm/connect/share", share}};

} // namespace
} // namespace world
