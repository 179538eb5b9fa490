#include "server/Connection.h"

#include "base/Base64.h"
#include "base/Dispatchers.h"
#include "base/Timestamp.h"
#include "base/VersionGame.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "runtime/data/Json.h"
#include "server/MobileNetworkingManager.h"
#include "server/ServerLoader.h"
#include "social/FriendsLock.h"
#include "social/PellSocApi.h"

#include <algorithm>
#include <stdexcept>

namespace hollyfen {
namespace {

// Without these the player would lose something, or wait for ever. So they are answered here when they cannot be sent any more.
constexpr const char* neededCommands[] = {Connection::COMMAND_AUTH, Connection::COMMAND_LEVEL_TOP, Connection::COMMAND_NEW_GAME,
                                          Connection::COMMAND_END_GAME, Connection::COMMAND_UPDATE_BOOSTER};

} // namespace

rt::Dispatcher& Connection::GLOBAL_DISPATCHER() { return Dispatchers::network(); }

void Connection::sendCommand(const std::string& command, Handler handler, rt::Value parameters, std::function<void()> error) {
    const rt::Value record = commandRecord(command, std::move(parameters));
    const std::string network = PellSocApi::network();
    const std::string json = rt::json::write(record, {.ascii = true}); // names in any script pass the one-byte letters of Base64
    Log::i("[Connection] sendCommand ::", command, network, record["user_id"].text());

    const auto complete = [handler = std::move(handler), command, network, brought = record.has("save"),
                           known = localAnswers](const std::string& body) {
        if (network != PellSocApi::network()) throw std::runtime_error("an answer to an account that the player has left");
        std::string answer = VersionGame::SECURE ? Base64::Decode(body) : body;
        if (answer != "error") { // the one word by which the server tells a fault of its own
            const rt::Value news = rt::json::parse(answer).value_or(rt::Value());
            if (!news.isRecord()) throw std::runtime_error("not an answer of the game server");
            Log::i("[Connection] answer ::", command, Log::optimize(news));
            // What a local answer has changed meanwhile is not undone by a server that does not know of it yet.
            if (known != localAnswers)
                answer = rt::json::write(withoutPlayer(news));
            else if (brought)
                resetLostNetOnSoc(network);
        }
        if (handler) handler(answer);
    };
    const bool needed = std::ranges::any_of(neededCommands, [&](const char* each) { return command == each; });
    ServerLoader::getInstance().append(
        ServerLoader::createRequest(endpoint(),
                                    {{"data", VersionGame::SECURE ? Base64::Encode(json) : json}, {"command", command}}),
        complete, std::move(error), needed ? ServerLoader::OnCancel::Fail : ServerLoader::OnCancel::Forget);
}

rt::Value Connection::commandRecord(const std::string& command, rt::Value parameters) {
    rt::Value record = parameters.isRecord() ? parameters.copy() : rt::Value::record();
    const rt::Value save = load();
    std::string user = getUserID();
    if (user.empty() || user == "0") user = save["user"]["uid"].text();
    if (user.empty()) user = save["user_boosters"][0]["user_id"].text();

    record.set("act", command);
    record.set("user_id", user);
    record.set("social", PellSocApi::network());
    record.set("ln", LangManager::getLanguageOfPriority());
    record.set("time", Timestamp::time());
    record.set("instance", instance_key);
    record.remove("save");
    if (save["lostNetOnSoc"].boolean())
        record.set("save", rt::json::write(rt::Value::record(
                               {{"user", save["user"]}, {"user_boosters", save["user_boosters"]}, {"levels", save["levels"]}})));
    record.set("mob_version", VersionGame::getVersion());
    record.set("mob_platform", "android");
    sign(record);
    setIDs(record); // after the signature, which does not cover them
    return record;
}

void Connection::sign(rt::Value record) {
    record.remove("sig");
    try {
        if (PellSocApi::api) PellSocApi::api->sigIt(record);
        if (record["sig"].text().empty()) record.set("sig", "No Sig " + PellSocApi::network());
    } catch (const std::exception& error) {
        record.set("sig", std::string("Sig Error ") + error.what());
    }
}

void Connection::setIDs(rt::Value record) {
    using Ids = MobileNetworkingManager;
    if (!Ids::udid.empty()) record.set("udid", Ids::udid);
    if (!Ids::adv_id.empty()) record.set("advertising_id", Ids::adv_id);
    if (Ids::udid.empty()) record.set("orvo_id", Ids::orvo_id);
}

std::string Connection::getUserID() { return PellSocApi::isNO() || PellSocApi::isApiNO() ? "0" : PellSocApi::network_user_id(); }

const std::string& Connection::endpoint() {
    if (PellSocApi::isOK()) return SOCIAL_BACKEND_OK;
    if (PellSocApi::isMM()) return SOCIAL_BACKEND_MM;
    if (PellSocApi::isVK()) return SOCIAL_BACKEND_VK;
    if (PellSocApi::isFb()) return SOCIAL_BACKEND_FB;
    return MOBILE_BACKEND;
}

std::string Connection::joined(const Ids& ids) {
    std::string list;
    for (const std::string& id : ids) list += (list.empty() ? "" : ",") + id;
    return list;
}

void Connection::addLock(const Ids& friendIds, int requestType) {
    for (const std::string& id : friendIds) {
        FriendsLock::instance().addToLock(id, requestType);
        sendCommand(COMMAND_ADD_LOCK, &Connection::parseResponse,
                    rt::Value::record({{"request_id", requestType}, {"to_id", id}}));
    }
}

void Connection::sendFriendsRequests(const Ids& friendIds, int requestType, const std::string& message) {
    sendCommand(
        COMMAND_REQUEST_FRIENDS, &Connection::parseResponse,
        rt::Value::record({{"uids", joined(friendIds)}, {"message", message}, {"request_id", requestType}, {"value", 1}}));
}

} // namespace hollyfen
