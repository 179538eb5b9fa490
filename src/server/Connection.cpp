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
#include "social/FriendsLock.h"
#include "social/PellSocApi.h"

namespace hollyfen {
namespace {

// Returns the id that a request contains as `user_id`: the id of the logged-in account, otherwise the id of the save's owner.
std::string userIdForRequest(const rt::Value& save) {
    const std::string accountId = Connection::getUserID();
    const bool isLoggedIn = !accountId.empty() && accountId != "0";
    if (isLoggedIn) return accountId;
    const std::string ownerId = save["user"]["uid"].text();
    return ownerId.empty() ? save["user_boosters"][0]["user_id"].text() : ownerId; // each entry contains the owner's id, too
}

} // namespace

// Sends a command to the server, for example that the player has won a level. `options` contains the functions that are called
// when the server has answered or when the command has failed.
void Connection::sendCommand(const std::string& commandName, const rt::Value& parameters, CommandOptions options) {
    // The server's answer will change the open save, so this must be the current player's own save.
    ensureOwnSaveIsOpen();

    // First send what the server does not know yet, for example because there was no connection.
    sendOlderData(commandName);

    // Add the command to the queue. It is sent when all earlier commands have ended.
    Command::enqueue(Command::create(commandName, parameters, std::move(options)));
}

// Called before each command. Sends older data that the server does not know yet, for example because there was no connection.
void Connection::sendOlderData(const std::string& nextCommand) {
    const bool isLogin = nextCommand == COMMAND_AUTH, isMinigameResult = nextCommand == COMMAND_END_MINER_GAME;
    const bool isGuest = PellSocApi::isNO(); // a player without an account

    // Send the results of earlier mini-games, unless the next command is a login or sends such a result itself.
    if (!isLogin && !isMinigameResult) sendMinigameResults();

    // For a guest, the server applies the next command to its copy of the guest's save. So this copy must be up to date.
    if (isGuest) uploadGuestSaveIfOutdated();

    // If the last login has failed, log in again.
    retryFailedAuth();

    // Send the player's quests if they have changed. They can wait until after a login.
    if (!isLogin) uploadQuestsIfNeeded();
}

// Checks whether the game can send a command for the player's account now. Calls `then` with the result, usually within a second.
void Connection::checkNetwork(std::function<void(bool canSendCommand)> then) {
    // Called when the connection was checked. A guest has no account, so the result is false. It is also false if the player has
    // changed to another social network during the check.
    const auto checked = [then = std::move(then), networkBefore = PellSocApi::network()](bool hasInternet) {
        const bool isSameSocialNetwork = networkBefore == PellSocApi::network(), isGuest = PellSocApi::isNO();
        then(hasInternet && isSameSocialNetwork && !isGuest);
    };

    // Check the connection again, instead of using the last result. If there is no connection, do not show a message.
    constexpr bool showToast = false, checkAgain = true;
    NetworkChecker::getInstance().checkNetwork({rt::permanentCallbackOwner(), checked}, showToast, checkAgain);
}

// Returns the data of a request to the game server: the command, its parameters, and who sends it. If `saveToUpload` exists, the
// request also uploads this save, which is the player's stored progress.
rt::Value Connection::commandRecord(const std::string& command, const rt::Value& parameters, const rt::Value& saveToUpload) {
    // Begin with a copy of the parameters, because the caller's record must not change.
    rt::Value record = parameters.isRecord() ? parameters.copy() : rt::Value::record();
    const rt::Value save = load();

    // Add the command, and who sends it.
    record.set("act", command);
    record.set("user_id", userIdForRequest(save));
    record.set("social", PellSocApi::network());
    record.set("ln", LangManager::getLanguageOfPriority());
    record.set("time", Timestamp::serverTime());
    record.set("instance", instance_key); // a number that the server has sent, and wants to get back

    // Add the player's quests or the whole save, if the request must upload them.
    if (command == COMMAND_QUEST_SAVE) record.set("quest_data", rt::json::write(save["questsData"]));
    record.remove("save"); // the parameters of a command must never replace the save on the server
    if (saveToUpload.exists()) record.set("save", rt::json::write(saveToUpload));

    // Add the version of the game.
    record.set("mob_version", VersionGame::getVersion());
    record.set("mob_platform", "android");

    // Sign everything above. The server checks this signature without the device's ids, so add the ids only now.
    sign(record);
    setIDs(record);
    return record;
}

// Adds a signature to a request, the member "sig". It proves to the server that the request comes from the game. Must be called
// when the request is complete, because the signature is calculated from its data.
void Connection::sign(rt::Value& record) {
    record.remove("sig");
    try {
        if (PellSocApi::api) PellSocApi::api->sigIt(record); // calculates the signature and adds it
    } catch (const std::exception& error) {
        record.set("sig", std::string("Sig Error ") + error.what());
    }

    // If there is still no signature, send the reason instead.
    const bool isUnsigned = record["sig"].text().empty();
    if (isUnsigned) record.set("sig", "No Sig " + PellSocApi::network());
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

std::string Connection::joinIds(const IdList& ids) {
    std::string list;
    for (const std::string& id : ids) list += (list.empty() ? "" : ",") + id;
    return list;
}

void Connection::addLock(const IdList& friendIds, int requestType) {
    for (const std::string& id : friendIds) {
        FriendsLock::instance().addToLock(id, requestType);
        sendCommand(COMMAND_ADD_LOCK, rt::Value::record({{"request_id", requestType}, {"to_id", id}}));
    }
}

void Connection::sendFriendsRequests(const IdList& friendIds, int requestType, const std::string& message) {
    sendCommand(
        COMMAND_REQUEST_FRIENDS,
        rt::Value::record({{"uids", joinIds(friendIds)}, {"message", message}, {"request_id", requestType}, {"value", 1}}));
}

bool Connection::isOnline() { return NetworkChecker::isOnline(); }
rt::EventDispatcher& Connection::GLOBAL_DISPATCHER() { return Dispatchers::network(); }

} // namespace hollyfen
