#include "world/GameServer.h"

#include "runtime/data/Json.h"
#include "world/Settings.h"

#include <fmt/ranges.h>
#include <regex>

namespace world {
namespace {

std::vector<Command>& allCommands() {
    static std::vector<Command> commands;
    return commands;
}

std::string textOf(const Value& value) {
    if (value.isText()) return value.text();
    if (!value.isList()) return rt::json::write(value);
    std::vector<std::string> items;
    for (const Value& item : value.items()) items.push_back(textOf(item));
    return fmt::format("{}", fmt::join(items, ","));
}

bool hasValidSignature(const Value& record) {
    Fields fields;
    for (const auto& [name, value] : record.members()) fields.all.emplace_back(name, textOf(value));
    const std::string text = fields.textToSign({"sig", "udid", "advertising_id", "orvo_id"});
    if (fields["sig"] == md5(text + keys::signingKey)) return true;
    // While the game has no key, it signs with the text "null". The server accepts this only from guests.
    const bool isGuest = fields["social"] == "no";
    return isGuest && fields["sig"] == md5(text + "null");
}

// Copies the progress from an uploaded save into the account.
void copyProgress(Value account, const Value& save) {
    const Value user = save["user"];
    for (const auto& [name, value] : user.members())
        if (name != "user_id") account["user"].set(name, value);
    for (const std::string_view list : {"user_boosters", "levels"})
        if (save[list].isList()) account.set(list, save[list]);
}

// Converts the user ids in the JSON text from strings to numbers, because the real game server sends numbers.
std::string withNumericIds(const std::string& json) {
    static const std::regex idInQuotes(R"re("user_id":"([0-9]{1,15})")re"); // longer ids stay strings
    return std::regex_replace(json, idInQuotes, R"("user_id":$1)");
}

Response errorResponse(const char* why) {
    return Response::commandAnswer(rt::json::write(Value::record({{"error", Value::record({{"error_message", why}})}})));
}

Response answerCommand(World& world, const Request& request) {
    const Value& record = request.commandParameters;
    const std::string network = record["social"].text();
    const bool isGuest = network == "no";
    if (record["act"].text() != request.name) return errorResponse("This is no command.");
    const std::string pathOfNetwork = isGuest ? "/mobile" : "/game/" + network;
    if (request.path != pathOfNetwork) return errorResponse("This server is another network's.");
    if (!hasValidSignature(record)) return errorResponse("The signature is wrong.");

    std::string id = record["user_id"].text();
    // A guest is identified by the device's id. The command contains it as `udid`, `advertising_id` or `orvo_id`.
    if (isGuest) id = record["udid"].text(record["advertising_id"].text(record["orvo_id"].text()));
    if (record.has("save")) copyProgress(account(world, network, id), parseJson(record["save"].text()));
    CommandCall call{world, record, network, id, account(world, network, id)};
    call.account.set("last_visit", World::now());
    for (const Command& command : allCommands())
        if (request.name == command.name) command.run(call);
    if (call.answer.has("user_boosters")) { // the game must not receive boosters with a count of 0
        Value owned = Value::list(call.account["user_boosters"].items());
        std::erase_if(owned.items(), [](const Value& item) { return item["count"].integer() == 0; });
        call.answer.set("user_boosters", owned);
    }
    return Response::commandAnswer(withNumericIds(rt::json::write(call.answer, {.asciiOnly = true})));
}

const Routes routes{{"game", "/game/", answerCommand},
                    {"game", "/mobile", answerCommand, "data"},
                    {"game", "/scripted", [](World&, const Request&) { return Response::commandAnswer("{}"); }}};

} // namespace

Commands::Commands(std::initializer_list<Command> commands) { allCommands().insert(allCommands().end(), commands); }

void CommandCall::addToAnswer(std::initializer_list<const char*> members) {
    for (const std::string_view member : members) answer.set(member, account[member]);
}

bool CommandCall::isRefused() const { return world.serverData("refused")[parameters["act"].text()].boolean(); }

std::vector<Value> CommandCall::friendAccounts() const {
    std::vector<Value> found;
    for (const std::string& other : split(parameters["friends_list"].text()))
        if (hasAccount(world, network, other)) found.push_back(accountOf(other));
    return found;
}

} // namespace world
