#include "world/WebLogins.h"

namespace world {
namespace {

constexpr const char* network = "vkm";

Response authorize(World& world, const Request& request) {
    const std::string blank = world.url("/vk/oauth/blank.html");
    if (request.query["client_id"] != world.serverSettings()["social"][network]["id"].text() ||
        request.query["redirect_uri"] != blank)
        return Response::redirect(world.url("/vk/oauth/error?reason=application"));
    return loginPage(world, network, "VK", world.url("/vk/oauth/grant"), blank + "#error=access_denied");
}

Response grant(World& world, const Request&) {
    const std::string id = idOfNextPlayerToLogIn(world, network);
    return Response::redirect(
        world.url("/vk/oauth/blank.html#access_token=" + issueToken(world, network, id) + "&expires_in=86400&user_id=" + id));
}

Value profile(const World& world, const Value& person) {
    return Value::record({{"uid", person["id"].number()},
                          {"photo_medium", photoUrlOf(world, person)},
                          {"photo_200", photoUrlOf(world, person) + "&large"},
                          {"sex", person["female"].boolean() ? 1 : 2},
                          {"bdate", birthdayOf(person, "{}.{}.{}")},
                          {"online", int(person["online"].boolean())}});
}

// Returns an error message. Like the messages of the real server, it contains all parameters of the request, even the access
// token.
Response errorResponse(const Request& request, int code, const char* message) {
    Value error = errorRecord(code, message);
    error.set("request_params", request.query.textToSign({}));
    return Response::withJson(Value::record({{"error", error}}));
}

Response answerApiRequest(World& world, const Request& request) {
    const auto answer = [](const Value& response) { return Response::withJson(Value::record({{"response", response}})); };
    const Value me = tokenOwner(world, network, request.query["access_token"]);
    if (!me.exists()) return errorResponse(request, 5, "User authorization failed");
    if (request.name == "users.get") return answer(profilesOf(world, network, request.query["uids"], profile));
    Value ids;
    if (request.name == "friends.get")
        ids = idsOfAllFriends(me);
    else if (request.name == "friends.getAppUsers")
        ids = idsOfPlayingFriends(world, network, me);
    else
        return errorResponse(request, 3, "Unknown method");
    if (request.query.has("count")) ids.items().resize(std::min(ids.size(), std::stoul(request.query["count"])));
    for (Value& id : ids.items()) id = id.number(); // VK sends ids as numbers
    return answer(ids);
}

Response share(World& world, const Request& request) {
    const bool hasShared = request.query.has("done"); // the link "ok" of the page below leads to this address
    if (hasShared) return choicePage("VK", "It is on your wall.", {}, {});
    return choicePage("VK", request.query["description"], world.url("/vk/site/share.php?done"), {});
}

const Routes routes{{"vk", "/vk/oauth/authorize", authorize},
                    {"vk", "/vk/oauth/grant", grant},
                    {"vk", "/vk/oauth/blank.html", [](World&, const Request&) { return Response::page(""); }},
                    {"vk", "/vk/api/method/", answerApiRequest},
                    {"vk", "/vk/site/share.php", share}};

} // namespace
} // namespace world
