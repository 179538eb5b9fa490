#include "server/Connection.h"

#include "app/Display.h"
#include "base/GuiEvent.h"
#include "base/TimeoutUtil.h"
#include "base/log/Log.h"
#include "map/Map.h"
#include "notices/SyncDialog.h"
#include "quests/storage/QuestMobileLocalStorage.h"
#include "runtime/data/Json.h"
#include "server/GuestCommand.h"
#include "server/MobileNetworkingManager.h"
#include "server/OneTimeCallback.h"
#include "server/SaveRecord.h"
#include "server/SaveServerRequest.h"
#include "server/ServerLoader.h"
#include "server/TemporarySave.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <memory>
#include <stdexcept>
#include <utility>

namespace hollyfen {

// Uploads a save to the save server.
struct Connection::Upload {
    void send() const;
    void enqueueAccountSave() const;
    void enqueueGuestSave() const;
    rt::HttpRequest createRequest(const rt::Value& save) const;
    void onAnswer(const rt::Value& answer) const;
    void onSendComplete(const rt::Value& answer) const;
    void onFailed() const;

    // The social network whose save is uploaded. The device has one save for each social network, and one for the guest ("no").
    std::string saveNetwork;
    std::string socialParameter{};  // a social network that is only named in the request; empty: none
    bool replacesOtherSave = false; // true: the server must store this save even if another device has uploaded a different one
    SpinnerAfterwards spinner = SpinnerAfterwards::Hide;
    OneTimeCallback onEnded{{}}; // called after the upload, successful or not
};

// Uploads the guest's save. This replaces the guest's save on the server.
//
// If the answer to a guest's command was lost, the server's save may contain changes that are missing on this device. The upload
// would delete these changes. So the game first asks for the guest's data, and uploads the save only then.
struct Connection::GuestUpload {
    rt::HttpRequest buildRequest();
    void handleAnswer(const std::string& text, int status);
    void addServerChanges(const std::string& text, int status);
    void onFailed() const;

    // If another device has uploaded a different save, the player chooses one of the two saves.
    static void letPlayerChooseSave(const rt::Value& answer);
    static void keepDeviceSave();
    static void takeServerSave(rt::Value serverSave);

    const Upload upload;
    std::shared_ptr<Command> dataRequest{}; // asks for the guest's data; null: this is not needed, or has already ended
    KnownServerData uploadedData{};
};

namespace {

using Networking = MobileNetworkingManager;

constexpr int dialogClosingTime = 30; // frames of 1/30 s

std::weak_ptr<const void> queuedGuestUpload; // valid while an upload of the guest's save is in the queue
bool hasGuestSentCommand = false;            // true if the guest has sent a command since the last upload

// Returns true if the server has kept the save of another device instead of the uploaded save.
bool isSaveConflict(const rt::Value& answer) { return answer["rewrite"].integer() == 1; }

// Returns true if the server may have made changes that are missing on this device, because its answer to a command was lost. The
// guest's save contains `KnownServerData` only in this case.
bool mayLackServerChanges(const rt::Value& guestSave) { return bool(KnownServerData::readFrom(guestSave)); }

// From now on, `mayLackServerChanges` returns false.
void markAsComplete(rt::Value guestSave) { KnownServerData::removeFrom(guestSave); }

// Must be called when the guest's save was replaced.
void showGuestSave() {
    Connection::clearUserData(PellSocApi::NO); // replaces the player's data in memory with the data from the new save
    if (Connection::IS_QUESTS_ENABLE) Connection::questsSynchronize();
    // If the game was closed before it could report a level win, `applyUnconfirmedChanges` applies this win now. The win can add
    // progress to the quests, so the quests must already be loaded.
    Connection::applyUnconfirmedChanges();
}

} // namespace

// -- all uploads

// Uploads the player's current save. `social`: the player's social network; empty: the server does not get its name.
void Connection::sendSaveToMobServer(const std::string& social, OwnedCallback<> callback) {
    Upload{.saveNetwork = PellSocApi::network(), .socialParameter = social, .onEnded = OneTimeCallback(callback)}.send();
}

void Connection::replaceSaveOnMobServer(const std::string& social) {
    Upload{.saveNetwork = PellSocApi::network(), .socialParameter = social, .replacesOtherSave = true}.send();
}

void Connection::Upload::send() const {
    Log::i("[Connection] sendSaveToMobServer ::", MOBILE_METHOD_SAVE, "force", replacesOtherSave);
    const bool hasSaveServer = !MOBILE_BACKEND.empty();
    // A temporary save must never be uploaded, because it would replace the player's real progress.
    if (!hasSaveServer || TemporarySave::isTemporary(load(saveNetwork))) return onEnded();
    bindToGameService(saveNetwork);
    if (saveNetwork == PellSocApi::NO)
        enqueueGuestSave();
    else
        enqueueAccountSave();
}

void Connection::Upload::enqueueAccountSave() const {
    const auto answered = [upload = *this](const std::string& text, int status) {
        upload.onAnswer(SaveServerRequest::parseAnswer(MOBILE_METHOD_SAVE, text, status).content);
    };
    ServerLoader::getInstance().enqueue(
        MOBILE_BACKEND, [upload = *this] { return upload.createRequest(load(upload.saveNetwork)); }, answered,
        [upload = *this] { upload.onFailed(); }, ServerLoader::OnCancel::RemoveSilently);
}

rt::HttpRequest Connection::Upload::createRequest(const rt::Value& save) const {
    return SaveServerRequest{.method = MOBILE_METHOD_SAVE,
                             .save = save,
                             .gameServiceId = save["gs_uid"].text(),
                             .socialNetwork = socialParameter,
                             .accountId = PellSocApi::isNO() ? "" : PellSocApi::KT_network_user_id(),
                             .replacesOtherSave = replacesOtherSave}
        .toHttpRequest();
}

void Connection::Upload::onAnswer(const rt::Value& answer) const {
    if (replacesOtherSave) return; // the server has replaced its save, and nobody waits for this
    if (checkUrgentDialog(answer)) return;
    onSendComplete(answer);
}

void Connection::Upload::onSendComplete(const rt::Value& answer) const {
    onEnded();
    const bool isGuest = PellSocApi::isNO(), isDialogOpen = SyncDialog::isSync;
    if (isSaveConflict(answer) && isGuest && !isDialogOpen) GuestUpload::letPlayerChooseSave(answer);
    Log::i("Try SendAdLinkData 1");
    sendAdLinkData(); // asks for the reward if the player has opened the game through an advertising link
    if (spinner == SpinnerAfterwards::Hide) LevelLoadingPanel::getInstance().hideWithoutCook();
}

void Connection::Upload::onFailed() const {
    onSendMobRequestError(spinner);
    onEnded();
}

void Connection::onSendMobRequestError(SpinnerAfterwards spinner) {
    Log::w("[Connection] onSendMobRequestError!");
    if (spinner == SpinnerAfterwards::Hide)
        LevelLoadingPanel::getInstance().hideWithoutCook(LevelLoadingPanel::discardSuperImmortal);
}

// -- uploading the guest's save

void Connection::Upload::enqueueGuestSave() const {
    const auto request = std::make_shared<GuestUpload>(GuestUpload{*this});
    queuedGuestUpload = request;
    hasGuestSentCommand = false; // a later command makes this upload outdated
    ServerLoader::getInstance().enqueue(
        MOBILE_BACKEND, [request] { return request->buildRequest(); },
        [request](const std::string& text, int status) { request->handleAnswer(text, status); },
        [request] { request->onFailed(); }, ServerLoader::OnCancel::RemoveSilently);
}

// Returns the request that uploads the guest's save, or a request for the guest's data if the game must ask for this data first.
// In this case, `addServerChanges` handles the answer, and this function is then called again.
rt::HttpRequest Connection::GuestUpload::buildRequest() {
    const rt::Value save = loadGuestSave();       // the save itself, not a copy
    const bool canAskServer = PellSocApi::isNO(); // false after a login: the upload then deletes the server's changes
    if (mayLackServerChanges(save) && canAskServer) {
        dataRequest = std::make_shared<GuestCommand>(COMMAND_UP); // "up" asks for the guest's data
        return dataRequest->buildRequest();
    }
    markAsComplete(save);                 // after the upload, the server has the same data as this device
    uploadedData = KnownServerData(save); // `handleAnswer` needs to know what was uploaded
    return upload.createRequest(save);
}

void Connection::GuestUpload::handleAnswer(const std::string& text, int status) {
    if (dataRequest) return addServerChanges(text, status);
    const auto [answer, isAccepted] = SaveServerRequest::parseAnswer(MOBILE_METHOD_SAVE, text, status);
    const bool hasStoredSave = isAccepted && !isSaveConflict(answer);
    guestSaveOnServer() = hasStoredSave ? uploadedData : KnownServerData();
    upload.onAnswer(answer);
}

// Before the game uploads the guest's progress, it has asked the server for changes that are missing on this device, for example
// a purchase. `text` is the server's answer. Adds these changes to the progress on this device, and then starts the upload.
void Connection::GuestUpload::addServerChanges(const std::string& text, int status) {
    const std::shared_ptr<Command> answeredRequest = std::exchange(dataRequest, {});
    answeredRequest->handleAnswer(text, status); // adds the server's changes to the save, if the answer contains them
    const rt::Value save = loadGuestSave();      // the save itself, not a copy
    if (mayLackServerChanges(save)) {
        // The answer did not contain the changes, and an upload would delete them. So cancel the upload with an exception. The
        // game tries it again before the guest's next command. But after three such answers in a row, it uploads the save anyway.
        const bool canTryAgain = Command::countAnswerWithoutPlayerData() < Command::maxAnswersWithoutPlayerData;
        if (canTryAgain) throw std::runtime_error("the response does not contain the guest's data");
    }
    markAsComplete(save);                        // otherwise `buildRequest` would ask again
    ServerLoader::getInstance().repeatRequest(); // calls `buildRequest`, which now uploads the save
}

void Connection::GuestUpload::onFailed() const {
    guestSaveOnServer() = {}; // the server may have stored the save or not
    upload.onFailed();
}

// Called after the game has changed the save of `network` without asking a server. Only a guest's save must then be uploaded.
void Connection::uploadGuestSave(const std::string& network) {
    if (network == PellSocApi::NO && PellSocApi::isNO()) sendSaveToMobServer();
}

// Called before each command of a guest. The server applies the command to its own copy of the guest's save, so this copy must be
// up to date. It may be outdated after an earlier command, or after a change on this device.
void Connection::uploadGuestSaveIfOutdated() {
    const bool isUploadQueued = !queuedGuestUpload.expired();
    const bool mustUpload = hasGuestSentCommand || (!isUploadQueued && !guestSaveOnServer().matches(load()));
    if (mustUpload) Upload{.saveNetwork = PellSocApi::NO, .spinner = SpinnerAfterwards::Keep}.send();
    hasGuestSentCommand = true; // the caller sends a command next
}

KnownServerData& Connection::guestSaveOnServer() {
    static KnownServerData copy;
    return copy;
}

// -- the guest's choice between the save on this device and the save of another device

// `answer["save"]` is the save of the other device.
void Connection::GuestUpload::letPlayerChooseSave(const rt::Value& answer) {
    Log::w("onSendComplete:: !!!rewrite!!!");
    const rt::Value serverSave =
        answer["save"].isText() ? rt::json::parse(answer["save"].text()).value_or(rt::Value()) : answer["save"];
    if (!SaveRecord::isComplete(serverSave)) return Log::w("onSendComplete:: the server's copy of the save is invalid");
    const std::string network = serverSave["user"]["sn"].text();
    const bool isSaveOfAccount = !network.empty() && network != PellSocApi::NO;
    if (isSaveOfAccount) { // the guest must not continue with an account's progress
        Log::w("onSendComplete:: Save is from SOC!!! It's bad... u_u  r.save.user.sn=" + network);
        return keepDeviceSave();
    }
    SyncDialog::onDevice1Callback = keepDeviceSave;
    SyncDialog::onDevice2Callback = [serverSave] { takeServerSave(serverSave); };
    SyncDialog::rewriteFromServer = rt::Value::record({{"save", serverSave}, {"device_is_tablet", answer["device_is_tablet"]}});
    // During a level, the dialog must wait. The game opens it as soon as the player returns to the map.
    const bool mustWaitForMap = Networking::isPlaying() || passingToMapScreen;
    if (!mustWaitForMap) SyncDialog::checkRewriteFromServer();
}

void Connection::GuestUpload::keepDeviceSave() {
    Log::i("onSendComplete:: onDevice1Callback() loc->server");
    Upload{.saveNetwork = PellSocApi::NO, .replacesOtherSave = true}.send();
}

// The guest has played on two devices, and has chosen the progress from the other device. Replaces the progress on this device.
void Connection::GuestUpload::takeServerSave(rt::Value serverSave) {
    Log::i("onSendComplete:: onDevice2Callback() server->loc");
    const SaveTransaction together;
    // Only the progress comes from the other device. This device still knows who the guest is, and to which account they have
    // logged in.
    const rt::Value deviceSave = loadGuestSave(), lastAccountId = deviceSave["user"]["uid"];
    serverSave.set("gs_uid", deviceSave["gs_uid"]); // the guest's id at the device's game services
    serverSave.set(guestProgressReceiverKey, deviceSave[guestProgressReceiverKey]);
    if (lastAccountId.exists()) serverSave["user"].set("uid", lastAccountId);
    replaceSave(serverSave, PellSocApi::NO);

    const bool isGuestPlaying = PellSocApi::isNO(); // false if the player has logged in since the dialog opened
    if (!isGuestPlaying) return;
    showGuestSave();
    if (!Map::hasInited) return;
    TimeoutUtil::callAfterFrames(rt::permanentOwner(), dialogClosingTime, [] {
        Display::dispEvent(GuiEvent::UPDATE_MAP, rt::Value::record({{"updateMap", true}}));
        Display::dispEvent(GuiEvent::UI_UPDATE_USER);
    });
}

// -- the owner of a save at the device's game services (achievements and leaderboards)

void Connection::bindGuestToGameService() { bindToGameService(PellSocApi::NO); }

// Checks which player is signed in to the device's game services (achievements and leaderboards), and stores the player's id in
// the save. Without a login to a social network (`network` is "no"), each of these players has a save of their own.
void Connection::bindToGameService(const std::string& network) {
    const std::string player = Networking::gameService ? Networking::gameService->playerId : "";
    const std::string playerBefore = load(network)["gs_uid"].text();
    if (player.empty() || player == playerBefore) return;
    const bool isGuestSave = network == PellSocApi::NO, belongsToOtherPlayer = !playerBefore.empty();
    if (isGuestSave && belongsToOtherPlayer) return switchToSaveOfOtherGuest(playerBefore, player);
    Log::i("GS pryvyazka:", player); // "connected to the game services"
    if (isGuestSave)
        openOrClaimSaveOf(player, network); // the save belonged to nobody, so it now belongs to this player
    else
        Connection::save(rt::Value::record({{"gs_uid", player}}), network); // the owner stays the same
}

// Another player has signed in to the device's game services. Each of these players has a guest save of their own. So opens the
// save of `otherGuest` instead of the save of `owner`.
void Connection::switchToSaveOfOtherGuest(const std::string& owner, const std::string& otherGuest) {
    if (Networking::isPlaying()) return; // the running level belongs to `owner`; the next upload tries the switch again
    Log::w("GS new gsuid! old:" + owner, "new:" + otherGuest);
    openOrClaimSaveOf(otherGuest, PellSocApi::NO);
    const bool isGuestPlaying = PellSocApi::isNO(); // false: the game shows an account's save
    if (!isGuestPlaying) return;
    showGuestSave();
    getStock(); // loads the special offers for this guest
}

// -- other functions

int Connection::countBoosters(const rt::Value& list) {
    int count = 0;
    for (const rt::Value& entry : list.items()) count += entry["count"].integer();
    return count;
}

// Must be called after the player's data was loaded from the current save, because the player's level decides which quests start
// and end.
void Connection::questsSynchronize() { questStorage().syncWithCurrentSave(); }

} // namespace hollyfen
