#include "server/Connection.h"

#include "base/Dispatchers.h"
#include "base/Timestamp.h"
#include "base/VersionGame.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "runtime/data/Json.h"
#include "server/Command.h"
#include "server/MobileNetworkingManager.h"
#include "server/NetworkChecker.h"
#include "server/ServerLoader.h"
#include "server/TemporarySave.h"
#include "social/FriendsLock.h"
#include "social/PellSocApi.h"

namespace hollyfen {

rt::Dispatcher& Connection::GLOBAL_DISPATCHER() { return Dispatchers::network(); }

void Connection::sendCommand(const std::string& command, const rt::Value& parameters, CommandOptions outcome) {
    // Another account's save must not be sent with the id of the current account.
    if (!PellSocApi::isNO()) leaveOtherPlayersSave();
    if (command != COMMAND_AUTH && command != COMMAND_END_MINER_GAME) sendMinerReports();
    if (PellSocApi::isNO()) uploadGuestSaveIfOutdated();
    retryFailedAuth();
    if (command != COMMAND_AUTH && command != COMMAND_QUEST_SAVE) uploadQuestsIfNeeded();
    const auto way = std::make_shared<Command>(command, parameters, std::move(outcome));
    // If the queue is cancelled, the command must call its `onFailed` callback. Otherwise a purchase or a win could be lost.
    const auto onCancel =
        way->hasFailureHandler() ? ServerLoader::OnCancel::CallErrorHandler : ServerLoader::OnCancel::RemoveSilently;
    ServerLoader::getInstance().enqueue(
        commandServerUrl(), [way] { return way->buildRequest(); },
        [way](const std::string& body, int status) {
            if (!way->handleAnswer(body, status)) ServerLoader::getInstance().repeatRequest();
        },
        [way] { way->onFailed(); }, onCancel, [way] { way->onSent(); });
}

bool Connection::isOnline() { return NetworkChecker::getInstance().networkAvailable(false); }

void Connection::checkNetwork(std::function<void(bool reachable)> then) {
    const auto answered = [then = std::move(then), network = PellSocApi::network()](bool available) {
        then(available && network == PellSocApi::network() && !PellSocApi::isNO());
    };
    NetworkChecker::getInstance().checkNetwork({rt::permanentOwner(), answered}, false, true);
}

rt::Value Connection::commandRecord(const std::string& command, const rt::Value& parameters, const KnownServerData& carried) {
    rt::Value record = parameters.isRecord() ? parameters.copy() : rt::Value::record();
    const rt::Value save = load();
    std::string user = getUserID();
    if (user.empty() || user == "0") user = save["user"]["uid"].text();
    if (user.empty()) user = save["user_boosters"][0]["user_id"].text();

    record.set("act", command);
    record.set("user_id", user);
    record.set("social", PellSocApi::network());
    record.set("ln", LangManager::getLanguageOfPriority());
    record.set("time", Timestamp::serverTime());
    record.set("instance", instance_key);
    if (command == COMMAND_QUEST_SAVE) record.set("quest_data", rt::json::write(save["questsData"]));
    record.remove("save");
    if (carried) record.set("save", rt::json::write(carried.certainRecord()));
    record.set("mob_version", VersionGame::getVersion());
    record.set("mob_platform", "android");
    sign(record);
    setIDs(record); // the ids must be added after `sign`, because the signature does not cover them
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

const std::string& Connection::commandServerUrl() {
    if (PellSocApi::isOK()) return SOCIAL_BACKEND_OK;
    if (PellSocApi::isMM()) return SOCIAL_BACKEND_MM;
    if (PellSocApi::isVK()) return SOCIAL_BACKEND_VK;
    if (PellSocApi::isFb()) return SOCIAL_BACKEND_FB;
    return MOBILE_BACKEND;
}

std::string Connection::joinIds(const Ids& ids) {
    std::string list;
    for (const std::string& id : ids) list += (list.empty() ? "" : ",") + id;
    return list;
}

void Connection::addLock(const Ids& friendIds, int requestType) {
    for (const std::string& id : friendIds) {
        FriendsLock::instance().addToLock(id, requestType);
        sendCommand(COMMAND_ADD_LOCK, rt::Value::record({{"request_id", requestType}, {"to_id", id}}));
    }
}

void Connection::sendFriendsRequests(const Ids& friendIds, int requestType, const std::string& message) {
    sendCommand(
        COMMAND_REQUEST_FRIENDS,
        rt::Value::record({{"uids", joinIds(friendIds)}, {"message", message}, {"request_id", requestType}, {"value", 1}}));
}

} // namespace hollyfen
