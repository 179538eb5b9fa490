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
        const bool hasPath = path.ends_with('/') ? request.path.starts_with(path) : request.path == path;
        return hasPath && (!route.requiredField || request.form.has(route.requiredField));
    };
    const auto found = std::ranges::find_if(allRoutes(), fits);
    return found == allRoutes().end() ? nullptr : &*found;
}

std::string serverNameOf(const Route* route) { return route ? route->peer : "nobody"; }

} // namespace

Routes::Routes(std::initializer_list<Route> routes) { allRoutes().insert(allRoutes().end(), routes); }

World::World(const Value& saved)
    : serverData_(saved["state"].isRecord() ? saved["state"].copy() : Value::record()),
      server_([this](const std::string& bytes) { return serve(bytes); }, saved["port"].integer()) {
    rt::delayResponses([this](const rt::HttpRequest& request) { return delayOf(request); });
}

World::~World() { rt::delayResponses({}); }

double World::delayOf(const rt::HttpRequest& request) const {
    // Find out which server will receive the request, because each server has its own condition. Only the path and the form
    // decide this.
    Request received;
    if (request.url.starts_with(url())) received.path = request.url.substr(url().size(), request.url.find('?') - url().size());
    received.form.all = request.form;
    const Condition condition = serverCondition(serverNameOf(routeOf(received)));
    if (condition.kind == Condition::Silent) return std::numeric_limits<double>::infinity();
    return condition.kind == Condition::Late ? condition.seconds * 1000 : 0;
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
    auto found = conditions_.find(peer);
    if (found == conditions_.end()) found = conditions_.find(""); // the condition of all servers without their own condition
    return found == conditions_.end() ? Condition() : found->second;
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

std::string World::serve(const std::string& requestBytes) {
    Request request = Request::parse(requestBytes);
    const Route* const route = routeOf(request);
    request.peer = serverNameOf(route);

    const auto locked = lock();
    if (request.peer != "probe") requests_.push_back(request); // the game only uses "probe" to check the internet connection
    // The game server encodes its responses in Base64.
    const auto encode = [&](const std::string& text) { return request.peer == "game" ? toBase64(text) : text; };
    switch (serverCondition(request.peer).kind) {
    case Condition::Up:
    case Condition::Late: break;
    case Condition::Down: return LoopbackServer::closeConnection;
    case Condition::Silent: return Response{"", 503}.bytes(); // the game never gets this response, because its delay is infinite
    case Condition::InvalidResponse: return createInvalidResponse().bytes();
    case Condition::ServerError: {
        const char* const texts[] = {R"({"message": "Internal Server Error"})", "{}"};
        return Response{encode(texts[++errorCount_ % std::size(texts)]), 500}.bytes();
    }
    case Condition::Refusal: {
        const char* const texts[] = {"error", R"({"error": "busy"})", ""};
        return Response{encode(texts[++errorCount_ % std::size(texts)])}.bytes();
    }
    case Condition::WrongStatus: {
        Response good = respond(route, request);
        good.status = 500;
        return good.bytes();
    }
    case Condition::Truncated: {
        const Response whole = respond(route, request);
        const std::string bytes = whole.bytes();
        const std::size_t missing = (whole.body.size() + 1) / 2; // the second half of the body
        return bytes.substr(0, bytes.size() - missing);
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
    const std::string wrongTypes = R"({"user": [], "levels": [null], "user_boosters": ["x"], "mail_in": 7, "response": "x"})";
    const std::string texts[] = {"<html><body>Welcome to our hotel. Please log in.</body></html>",
                                 R"({"response": [{"uid": 1)",
                                 toBase64(wrongTypes),
                                 wrongTypes,
                                 "[null, 7, {}]",
                                 "\xff\xfe\x01"};
    return {texts[invalidResponseCount_++ % std::size(texts)]};
}

} // namespace world
