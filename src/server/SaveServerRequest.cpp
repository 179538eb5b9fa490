#include "server/SaveServerRequest.h"

#include "base/VersionGame.h"
#include "base/log/Log.h"
#include "runtime/data/Digest.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"
#include "server/MobileNetworkingManager.h"
#include "server/PlayerDataOnServer.h"
#include "server/PlayerSave.h"
#include "server/ServerLoader.h"

namespace hollyfen {
namespace {

constexpr std::size_t maxLoggedLength = 3000;

// Returns the save as JSON, without the part that only this device needs: a copy of the data that the server has.
std::string textToUpload(const rt::Value& save) {
    rt::Value uploadedSave = save.copy();
    PlayerDataOnServer::removeServerDataFrom(uploadedSave);
    return rt::json::write(uploadedSave);
}

void addDeviceData(rt::Value& form) {
    form.set("device_is_tablet", MobileNetworkingManager::device_is_tablet);
    form.set("device_name", MobileNetworkingManager::device_name);
    Connection::setIDs(form); // adds the device's ids
    form.set("mob_platform", "android");
}

// The signature is a hash without a secret key.
std::string signature(const std::string& method, const std::string& saveText) {
    const std::string& deviceId = MobileNetworkingManager::udid;
    return rt::md5(method + saveText + (deviceId.empty() ? "undefined" : deviceId));
}

} // namespace

void SaveServerRequest::logStart(const std::string& method) {
    Log::i("[Connection] sendSaveToMobServer ::", method, "force false");
}

// Returns this request in the form in which it is sent to the save server. The save server keeps a copy of the player's save,
// which contains their progress. The server has chosen the names of the fields.
rt::HttpRequest SaveServerRequest::toHttpRequest() const {
    // Fill in what each request contains.
    const std::string saveText = textToUpload(save);
    rt::Value form = rt::Value::record({{"method", method},
                                        {"command", method}, // the server expects the method in both fields
                                        {"save", saveText},
                                        {"mob_version", VersionGame::getVersion()},
                                        {"isint", 1}, // this is the international edition of the game
                                        {"user_id", Connection::getUserID()}});

    // Add the other fields. Some of them are needed only for certain requests.
    if (!socialNetwork.empty()) form.set("social", socialNetwork);
    if (replacesOtherSave) form.set("rewrite", 1); // the server must replace its copy, even if it comes from another device
    const bool isLogin = method == Connection::MOBILE_METHOD_CHECK_UPGRADE; // true if the request reports a login
    form.set(isLogin ? "from_gs" : "gs_uid", gameServiceId); // after a login, the server expects a different name for this id
    addDeviceData(form);
    form.set("sig", signature(method, saveText)); // with this checksum, the server can check the request
    if (!statisticsId.empty()) form.set("third_party_id", statisticsId);

    // Convert all values to text, because a web form contains only text.
    ServerLoader::FormFields fields;
    for (const auto& [name, value] : form.members()) fields.emplace_back(name, value.text());
    return ServerLoader::createRequest(Connection::MOBILE_BACKEND, fields);
}

// Reads the save server's answer to a request. `text` is the answer, and `status` is its HTTP status. `isAccepted` of the result
// is false if the answer is an error message or contains invalid data.
SaveServerRequest::Answer SaveServerRequest::parseAnswer(const std::string& method, const std::string& text, int status) {
    Log::i("[Connection] save server ::", method, text.substr(0, maxLoggedLength));
    const std::optional<rt::Value> parsed = rt::json::parse(text);
    if (!parsed) Log::w("[Connection] save server :: parse error");

    // Check the HTTP status. If the server reports a failure without an error message, this throws an exception.
    const rt::Value content = ServerLoader::checkedAnswer(parsed.value_or(rt::Value()), status);

    // After a parse error, there is no content, so the answer is not accepted.
    const bool isError = !content.isRecord() || content["error"].exists();
    const bool isAccepted = !isError && PlayerSave::hasValidPlayerData(content);
    return {content, isAccepted};
}

} // namespace hollyfen
