#include "world/World.h"

#include "runtime/anim/Time.h"

#include <algorithm>
#include <limits>

namespace world {
namespace {

std::vector<Route>& allRoutes() {
    static std::vector<Route> routes;
    return routes;
}

const Route* routeOf(const Request& request) {
    const auto fits = [&](const Route& route) {
        const std::string_view path = route.path;
        return (path.ends_with('/') ? request.path.starts_with(path) : request.path == path) &&
               (!route.requiredField || request.form.has(route.requiredField));
    };
    const auto found = std::ranges::find_if(allRoutes(), fits);
    return found == allRoutes().end() ? nullptr : &*found;
}

} // namespace

Routes::Routes(std::initializer_list<Route> routes) { allRoutes().insert(allRoutes().end(), routes); }

World::World(const Value& saved)
    : serverData_(saved["state"].isRecord() ? saved["state"].copy() : Value::record()),
      server_([this](const std::string& bytes) { return serve(bytes); }, saved["port"].integer()) {
    rt::delayResponses([this](const rt::HttpRequest& request) { return delayOf(request); });
}

World::~World() { rt::delayResponses({}); }

double World::delayOf(const rt::HttpRequest& request) const {
    Request asked;
    asked.path = request.url.starts_with(url()) ? request.url.substr(url().size(), request.url.find('?') - url().size()) : "";
    asked.form.all = request.form;
    const Route* const route = routeOf(asked);
    const Condition present = serverCondition(route ? route->peer : "nobody");
    if (present.kind == Condition::Silent) return std::numeric_limits<double>::infinity();
    return present.kind == Condition::Late ? present.seconds * 1000 : 0;
}

Value World::savedData() const {
    const auto locked = lock();
    return Value::record({{"port", server_.port()}, {"state", serverData_.copy()}});
}

std::int64_t World::now() { return std::int64_t(rt::wallClock()); }

Value World::serverData(const std::string& concern) {
    const auto locked = lock();
    if (!serverData_.has(concern)) serverData_.set(concern, Value::record());
    return serverData_[concern];
}

void World::setServerCondition(Condition condition, const std::string& peer) {
    const auto locked = lock();
    if (peer.empty()) conditions_.clear();
    conditions_[peer] = condition;
}

Condition World::serverCondition(const std::string& peer) const {
    const auto locked = lock();
    for (const std::string& name : {peer, std::string()})
        if (const auto found = conditions_.find(name); found != conditions_.end()) return found->second;
    return {};
}

void World::setResponse(const std::string& name, Script script) {
    const auto locked = lock();
    scripts_[name] = std::move(script);
}

void World::setResponse(const std::string& name, const Response& response) {
    setResponse(name, [response](const Request&) { return response; });
}

std::vector<Request> World::requests(const std::string& peers) const {
    const auto locked = lock();
    const std::vector<std::string> wanted = split(peers);
    std::vector<Request> found;
    std::ranges::copy_if(requests_, std::back_inserter(found), [&](const Request& request) {
        return wanted.empty() || std::ranges::find(wanted, request.peer) != wanted.end();
    });
    return found;
}

std::string World::requestNames(const std::string& peers) const {
    std::string names;
    for (const Request& request : requests(peers)) names += (names.empty() ? "" : " ") + request.name;
    return names;
}

Request World::lastRequest(const std::string& name) const {
    const auto locked = lock();
    const auto found = std::ranges::find(requests_.rbegin(), requests_.rend(), name, &Request::name);
    return found == requests_.rend() ? Request() : *found;
}

void World::forgetRequests() {
    const auto locked = lock();
    requests_.clear();
}

std::string World::serve(const std::string& bytes) {
    Request request = Request::parse(bytes);
    const Route* const route = routeOf(request);
    request.peer = route ? route->peer : "nobody";

    const auto locked = lock();
    if (request.peer != "probe") requests_.push_back(request);
    switch (serverCondition(request.peer).kind) {
    case Condition::Up:
    case Condition::Late: break;
    case Condition::Down: return LoopbackServer::closeConnection;
    case Condition::Silent: return Response{"", 503}.bytes(); // the game never gets this response, because its delay is infinite
    case Condition::InvalidResponse: return createInvalidResponse().bytes();
    case Condition::ServerError: {
        const std::string told = ++errorCount_ % 2 ? "{}" : R"({"message": "Internal Server Error"})";
        return Response{request.peer == "game" ? toBase64(told) : told, 500}.bytes();
    }
    case Condition::Refusal: {
        const char* const kinds[] = {"error", R"({"error": "busy"})", ""};
        const std::string told = kinds[++errorCount_ % std::size(kinds)];
        return Response{request.peer == "game" ? toBase64(told) : told}.bytes();
    }
    case Condition::WrongStatus: {
        Response good = respond(route, request);
        good.status = 500;
        return good.bytes();
    }
    case Condition::Truncated: {
        const Response whole = respond(route, request);
        const std::string sent = whole.bytes();
        return sent.substr(0, sent.size() - (whole.body.size() + 1) / 2);
    }
    }
    return respond(route, request).bytes();
}

Response World::respond(const Route* route, const Request& request) {
    if (const Script script = scripts_.contains(request.name) ? scripts_[request.name] : nullptr) return script(request);
    return route ? route->answer(*this, request) : Response{"There is no such page.", 404};
}

// Returns a different kind of invalid response in each call.
Response World::createInvalidResponse() {
    const std::string wrongKinds = R"({"user": [], "levels": [null], "user_boosters": ["x"], "mail_in": 7, "response": "x"})";
    const std::string kinds[] = {"<html><body>Welcome to our hotel. Please log in.</body></html>",
                                 R"({"response": [{"uid": 1)",
                                 toBase64(wrongKinds),
                                 wrongKinds,
                                 "[null, 7, {}]",
                                 "\xff\xfe\x01"};
    return {kinds[invalidResponseCount_++ % std::size(kinds)]};
}

} // namespace world
