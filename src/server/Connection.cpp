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

void Connection::sendCommand(const std::string& commandName, const rt::Value& parameters, CommandOptions options) {
    // Another account's save must not be sent with the id of the current account.
    if (!PellSocApi::isNO()) leaveOtherPlayersSave();

    // Before the command, send everything that the server should have received earlier. The functions for this also call
    // `sendCommand`, so skip each of them for its own command.
    const bool isLogin = commandName == COMMAND_AUTH;
    if (!isLogin && commandName != COMMAND_END_MINER_GAME) sendMinerReports();
    if (PellSocApi::isNO()) uploadGuestSaveIfOutdated();
    retryFailedAuth(); // does nothing while a login is running
    if (!isLogin && commandName != COMMAND_QUEST_SAVE) uploadQuestsIfNeeded();

    const std::shared_ptr<Command> command = Command::create(commandName, parameters, std::move(options));
    // If the queue is cancelled, the command must call its `onFailed` callback. Otherwise a purchase or a win could be lost.
    const auto onCancel =
        command->hasFailureHandler() ? ServerLoader::OnCancel::CallErrorHandler : ServerLoader::OnCancel::RemoveSilently;
    ServerLoader::getInstance().enqueue(
        commandServerUrl(), [command] { return command->buildRequest(); },
        [command](const std::string& body, int status) { command->handleAnswer(body, status); },
        [command] { command->onFailed(); }, onCancel, [command] { command->onSent(); });
}

bool Connection::isOnline() { return NetworkChecker::isOnline(); }

void Connection::checkNetwork(std::function<void(bool reachable)> then) {
    const auto checked = [then = std::move(then), networkBefore = PellSocApi::network()](bool isAvailable) {
        const bool isSameNetwork = networkBefore == PellSocApi::network();
        then(isAvailable && isSameNetwork && !PellSocApi::isNO());
    };
    constexpr bool showToast = false, checkAgain = true;
    NetworkChecker::getInstance().checkNetwork({rt::permanentOwner(), checked}, showToast, checkAgain);
}

rt::Value Connection::commandRecord(const std::string& command, const rt::Value& parameters,
                                    const KnownServerData& saveToUpload) {
    rt::Value record = parameters.isRecord() ? parameters.copy() : rt::Value::record();
    const rt::Value save = load();
    // Without a login, send the id of the save's owner. The save also contains this id in each entry of the list of boosters.
    std::string userId = getUserID();
    if (userId.empty() || userId == "0") userId = save["user"]["uid"].text();
    if (userId.empty()) userId = save["user_boosters"][0]["user_id"].text();

    record.set("act", command);
    record.set("user_id", userId);
    record.set("social", PellSocApi::network());
    record.set("ln", LangManager::getLanguageOfPriority());
    record.set("time", Timestamp::serverTime());
    record.set("instance", instance_key);
    if (command == COMMAND_QUEST_SAVE) record.set("quest_data", rt::json::write(save["questsData"]));
    record.remove("save"); // only an upload contains the save
    if (saveToUpload) record.set("save", rt::json::write(saveToUpload.onlyVersion()));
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
    using Device = MobileNetworkingManager;
    if (!Device::udid.empty()) record.set("udid", Device::udid);
    if (!Device::adv_id.empty()) record.set("advertising_id", Device::adv_id);
    if (Device::udid.empty()) record.set("orvo_id", Device::orvo_id);
}

std::string Connection::getUserID() {
    const bool isGuest = PellSocApi::isNO(), isSocialLoginPending = PellSocApi::isApiNO();
    return isGuest || isSocialLoginPending ? "0" : PellSocApi::network_user_id();
}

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
