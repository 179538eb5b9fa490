#include "world/People.h"

#include <algorithm>

// Simulates Facebook's Graph API, which the simulated Facebook module calls. Each access token ends with the id of its owner.
namespace world {
namespace {

constexpr const char* network = "fbm";
constexpr std::string_view rootPath = "/fb/graph";

Value pictureOf(const World& world, const Value& person) {
    return Value::record({{"data", Value::record({{"url", photoUrlOf(world, person)}})}});
}

std::string nameOf(const Value& person) { return person["first_name"].text() + " " + person["last_name"].text(); }

Value profileOf(const World& world, const Value& person, const std::string& fields) {
    const Value born = person["birthday"];
    const Value all = Value::record(
        {{"name", nameOf(person)},
         {"first_name", person["first_name"]},
         {"last_name", person["last_name"]},
         {"picture", pictureOf(world, person)},
         {"gender", person["female"].boolean() ? "female" : "male"},
         {"locale", person["locale"].text("en_US")},
         {"birthday", fmt::format("{:02}/{:02}/{}", born["month"].integer(), born["day"].integer(), born["year"].integer())},
         {"third_party_id", "third-" + person["id"].text()}});
    Value profile = Value::record({{"id", person["id"]}});
    for (const std::string& field : split(fields.empty() ? "name,first_name,last_name" : fields))
        if (all.has(field)) profile.set(field, all[field]);
    return profile;
}

Response errorResponse(const char* why) {
    Response response = Response::withJson(Value::record({{"error", Value::record({{"message", why}})}}));
    response.status = 400;
    return response;
}

// Returns the profiles of the first friends, at most as many as the request's field `limit` allows.
Response firstPageOfFriends(World& world, const Request& request, const Value& me, PersonKind kind) {
    const std::size_t limit = request.query.has("limit") ? std::stoul(request.query["limit"]) : 25;
    const std::vector<std::string> ids = friendIds(me, world, network, kind);
    const bool isInvitable = kind == PersonKind::Invitable;
    const std::string fields = isInvitable ? "name,picture" : request.query["fields"];
    Value profiles = Value::list();
    for (std::size_t i = 0; i < std::min(limit, ids.size()); ++i) {
        Value profile = profileOf(world, person(world, network, ids[i]), fields);
        if (isInvitable) profile.set("id", "invitation-" + ids[i]);
        profiles.push(profile);
    }
    Value page = Value::record({{"data", profiles}});
    // Name the next page, as the real server does. The game never asks for this page, so it is not simulated.
    if (ids.size() > limit) page.set("paging", Value::record({{"next", world.url(request.path + "?after=" + ids[limit])}}));
    return Response::withJson(page);
}

Response answerProfileRequest(World& world, const Request& request) {
    Value found = Value::record();
    for (const std::string& id : split(request.query["ids"])) {
        const Value one = person(world, network, id);
        if (!one.exists()) return errorResponse("Some of these ids do not exist.");
        found.set(id, profileOf(world, one, request.query["fields"]));
    }
    return Response::withJson(found);
}

Response answerGraphRequest(World& world, const Request& request) {
    const std::string token = request.query["access_token"];
    const Value me = person(world, network, token.substr(token.rfind('-') + 1));
    if (!me.exists()) return errorResponse("An active access token must be used.");
    const std::vector<std::string> parts = split(request.path.substr(rootPath.size()), '/');
    if (parts.empty()) return answerProfileRequest(world, request);
    // Other paths are "/ID" for a profile, or "/ID/LIST" for a list that belongs to this person.
    const Value who = parts[0] == "me" ? me : person(world, network, parts[0]);
    if (!who.exists()) return errorResponse("This id does not exist.");
    if (parts.size() == 1) return Response::withJson(profileOf(world, who, request.query["fields"]));
    if (request.method == "POST") return Response::withJson(Value::record({{"id", "1"}})); // accepts each post without storing it
    if (parts[1] == "picture") return Response::withJson(pictureOf(world, who));
    if (parts[1] == "friends") return firstPageOfFriends(world, request, who, PersonKind::Player);
    if (parts[1] == "invitable_friends") return firstPageOfFriends(world, request, who, PersonKind::Invitable);
    if (parts[1] == "apprequests") return Response::withJson(Value::record({{"data", Value::list()}}));
    return errorResponse("Unknown path.");
}

const Routes routes{{"fb", "/fb/graph/", answerGraphRequest}};

} // namespace
} // namespace world
