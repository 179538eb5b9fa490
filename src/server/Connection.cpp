#include "server/Connection.h"

#include "base/Base64.h"
#include "base/Dispatchers.h"
#include "base/Timestamp.h"
#include "base/VersionGame.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Json.h"
#include "server/InterimSave.h"
#include "server/KnownSave.h"
#include "server/MobileNetworkingManager.h"
#include "server/NetworkChecker.h"
#include "server/SaveRecord.h"
#include "server/ServerLoader.h"
#include "social/FriendsLock.h"
#include "social/PellSocApi.h"

#include <stdexcept>

namespace hollyfen {

// One command on its way. It is written when its turn comes, so that it carries what the answers before it have brought.
struct Connection::Command {
    rt::HttpRequest write();
    void read(const std::string& body, int status);
    void refuse() const;
    void checkAccount() const {
        if (network != PellSocApi::network()) throw std::runtime_error("a command of an account that the player has left");
    }

    std::string name;
    rt::Value parameters;
    Outcome outcome;
    std::string network = PellSocApi::network();
    bool carriesSave = load()["lostNetOnSoc"].boolean();
    KnownSave known;
    int localAnswersBefore = 0;
};

rt::Dispatcher& Connection::GLOBAL_DISPATCHER() { return Dispatchers::network(); }

void Connection::sendCommand(const std::string& command, const rt::Value& parameters, Outcome outcome) {
    if (!PellSocApi::isNO()) leaveForeignSave(); // it must not travel under the new name
    if (command != COMMAND_AUTH && command != COMMAND_END_MINER_GAME) sendMinerReports();
    if (PellSocApi::isNO()) bringGuestUpToDate();
    const bool loginHasFailed = InterimSave::loginEndedOn == PellSocApi::network() && InterimSave::is(load());
    if (loginHasFailed && isOnline() && getUserID() != "0") auth();
    const auto way = std::make_shared<Command>(Command{command, parameters.copy(), std::move(outcome)});
    // Without its `failed` the player would lose something, or wait for ever.
    const auto onCancel = way->outcome.failed ? ServerLoader::OnCancel::Fail : ServerLoader::OnCancel::Forget;
    ServerLoader::getInstance().append([way] { return way->write(); },
                                       [way](const std::string& body, int status) { way->read(body, status); },
                                       way->outcome.failed, onCancel, way->outcome.sent);
}

rt::HttpRequest Connection::Command::write() {
    checkAccount();
    const rt::Value save = load();
    const bool interim = InterimSave::is(save);
    if (interim && name != COMMAND_AUTH) throw std::runtime_error("the server has not told of this account yet");
    carriesSave = !interim && (carriesSave || save["lostNetOnSoc"].boolean());
    const rt::Value record =
        commandRecord(name, parameters, carriesSave ? KnownSave(save, unreportedUses[network]) : KnownSave());
    if (outcome.leaves) outcome.leaves();
    // A command changes a guest's copy at the server in ways of its own, so the next one needs a new upload.
    known = PellSocApi::isNO() ? std::exchange(guestAtServer(), {}) : KnownSave(save, unreportedUses[network]);
    localAnswersBefore = localAnswers;

    Log::i("[Connection] sendCommand ::", name, network, record["user_id"].text());
    const std::string json = rt::json::write(record, {.ascii = true}); // names in any script pass the one-byte letters of Base64
    return ServerLoader::createRequest(endpoint(),
                                       {{"data", VersionGame::SECURE ? Base64::Encode(json) : json}, {"command", name}});
}

void Connection::Command::read(const std::string& body, int status) {
    checkAccount();
    const std::string text = VersionGame::SECURE ? Base64::Decode(body) : body;
    if (text == "error") return refuse();
    const rt::Value news = ServerLoader::heard(rt::json::parse(text).value_or(rt::Value()), status);
    if (!news.isRecord()) throw std::runtime_error("not an answer of the game server");
    Log::i("[Connection] answer ::", name, Log::optimize(news));

    const OneSave together;
    const rt::Value save = load();
    if (carriesSave && news["error"].exists()) known = {}; // it may not have looked at what it was brought
    const bool interim = InterimSave::is(save);
    if (interim) known = InterimSave::end(save, news);
    if (PellSocApi::isNO() && known.isAheadOf(news, outcome.price)) known = {}; // it was made from an older copy of his
    const bool sound = SaveRecord::check(news, interim ? rt::Value() : save);   // a new account's lists are empty by right
    known.reconcile(news, save);
    if (carriesSave && known && sound && localAnswersBefore == localAnswers) resetLostNetOnSoc(network);
    outcome.answered ? outcome.answered(news) : void(parseResponse(news));
}

void Connection::Command::refuse() const {
    Log::e("[Connection] the server answered with an error ::", name);
    if (const auto& call = outcome.refused ? outcome.refused : outcome.failed) rt::guarded("refused command", call);
}

bool Connection::isOnline() { return NetworkChecker::getInstance().networkAvailable(false); }

void Connection::probeNetwork(std::function<void(bool reachable)> then) {
    const auto answered = [then = std::move(then), network = PellSocApi::network()](bool available) {
        then(available && network == PellSocApi::network() && !PellSocApi::isNO());
    };
    NetworkChecker::getInstance().checkNetwork({rt::forever(), answered}, false, true);
}

rt::Value Connection::commandRecord(const std::string& command, rt::Value parameters, const KnownSave& carried) {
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
    if (carried) record.set("save", rt::json::write(carried.record()));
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
        sendCommand(COMMAND_ADD_LOCK, rt::Value::record({{"request_id", requestType}, {"to_id", id}}));
    }
}

void Connection::sendFriendsRequests(const Ids& friendIds, int requestType, const std::string& message) {
    sendCommand(
        COMMAND_REQUEST_FRIENDS,
        rt::Value::record({{"uids", joined(friendIds)}, {"message", message}, {"request_id", requestType}, {"value", 1}}));
}

} // namespace hollyfen
