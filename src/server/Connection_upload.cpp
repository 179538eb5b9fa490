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
#include "server/PlayerSave.h"
#include "server/SaveServerRequest.h"
#include "server/ServerLoader.h"
#include "server/TemporarySave.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <memory>
#include <stdexcept>

namespace hollyfen {

// Uploads a save to the save server.
struct Connection::SaveUpload {
    void send() const;
    void enqueueAccountSave() const;
    void enqueueGuestSave() const;
    rt::HttpRequest createRequest(const rt::Value& save) const;
    void onAnswer(const rt::Value& answer) const;
    void onSendComplete(const rt::Value& answer) const;
    void onFailed() const;
    // Returns true if the server has kept the save of another device instead of the uploaded save.
    static bool isSaveConflict(const rt::Value& answer) { return answer["rewrite"].integer() == 1; }

    // The social network whose save is uploaded. The device has one save for each social network, and one for the guest ("no").
    std::string socialNetworkOfSave;
    std::string socialNetworkToSend{}; // a social network that is only named in the request; empty: none
    bool replacesOtherSave = false; // true: the server must store this save even if another device has uploaded a different one
    SpinnerAction spinner = SpinnerAction::Hide;
    OneTimeCallback onEnded{{}}; // called after the upload, successful or not
};

// Uploads the guest's save. This replaces the guest's save on the server.
//
// If the answer to a guest's command was lost, the server's save may contain changes that are missing on this device. The upload
// would delete these changes. So the game first asks for the guest's data, and uploads the save only then.
struct Connection::GuestSaveUpload {
    rt::HttpRequest buildRequest();
    void handleAnswer(const std::string& text, int status);
    void onFailed() const;

    // Returns true if the server may have made changes that are missing on this device, because its answer to a command was lost.
    // The guest's save then contains a copy of the server's data.
    static bool mayLackServerChanges(const rt::Value& guestSave) { return bool(PlayerDataOnServer::readFrom(guestSave)); }
    // From now on, `mayLackServerChanges` returns false.
    static void markAsSafeToUpload(rt::Value guestSave) { PlayerDataOnServer::removeServerDataFrom(guestSave); }
    rt::HttpRequest createGuestDataRequest();
    void handleGuestDataAnswer(const std::string& text, int status);
    static void throwIfServerChangesAreMissing(const rt::Value& guestSave);
    void startUpload(const rt::Value& guestSave);

    // If another device has uploaded a different save, the player chooses one of the two saves.
    static void letPlayerChooseSave(const rt::Value& answer);
    static void openSaveChoiceDialog(const rt::Value& otherSave, const rt::Value& isOtherDeviceTablet);
    static void keepSaveOfThisDevice();
    static void useSaveOfOtherDevice(rt::Value otherSave);
    static void copyDeviceIdsTo(rt::Value& otherSave);

    const SaveUpload upload;
    std::shared_ptr<Command> guestDataRequest{}; // asks for the guest's data; null: this is not needed, or has already ended
    PlayerDataOnServer uploadedData{};
};

namespace {

using Networking = MobileNetworkingManager;

constexpr int dialogClosingFrames = 30; // frames of 1/30 s

std::weak_ptr<const void> queuedGuestUpload; // valid while an upload of the guest's save is in the queue
bool hasGuestSentCommand = false;            // true if the guest has sent a command since the last upload

// Must be called when an upload of the guest's save is added to the queue. The next command then does not upload the same save
// again.
void rememberGuestUpload(const std::shared_ptr<const void>& upload) {
    queuedGuestUpload = upload;
    hasGuestSentCommand = false;
}

// Returns the id of the player who is signed in to the device's game services. Empty: nobody is signed in.
std::string signedInPlayerId() { return Networking::gameService ? Networking::gameService->playerId : ""; }

// The guest's save was replaced with a different one. Loads the new save into memory, and shows it.
void loadAndShowGuestProgress() {
    Connection::clearUserData(PellSocApi::NO); // also loads the player's data from the new save
    if (Connection::IS_QUESTS_ENABLE) Connection::questsSynchronize();
    Connection::applyPendingChanges(); // for example a level win, which can also add progress to the quests
}

// Updates the map as soon as the dialog in front of it has closed.
void updateMapAfterDialog() {
    TimeoutUtil::callAfterFrames(rt::permanentCallbackOwner(), dialogClosingFrames, [] {
        Display::dispEvent(GuiEvent::UPDATE_MAP, rt::Value::record({{"updateMap", true}}));
        Display::dispEvent(GuiEvent::UI_UPDATE_USER);
    });
}

} // namespace

// -- all uploads

// Uploads the player's current save. `social`: the player's social network; empty: the server does not get its name.
void Connection::sendSaveToMobServer(const std::string& social, OwnedCallback<> callback) {
    SaveUpload{.socialNetworkOfSave = PellSocApi::network(), .socialNetworkToSend = social, .onEnded = OneTimeCallback(callback)}
        .send();
}

void Connection::forceSaveUpload(const std::string& social) {
    SaveUpload{.socialNetworkOfSave = PellSocApi::network(), .socialNetworkToSend = social, .replacesOtherSave = true}.send();
}

// Sends the player's save to the save server, which keeps a copy of it. The save contains the player's progress. This function
// only puts the request into a queue, and `onEnded` is called after the upload.
void Connection::SaveUpload::send() const {
    Log::i("[Connection] sendSaveToMobServer ::", MOBILE_METHOD_SAVE, "force", replacesOtherSave);

    // Do not upload a temporary save. The game uses such a save until it has received the player's real progress, which the
    // upload would replace on the server.
    const bool hasSaveServer = !MOBILE_BACKEND.empty();
    const bool mustNotUpload = !hasSaveServer || TemporarySave::isTemporary(load(socialNetworkOfSave));
    if (mustNotUpload) return onEnded(); // there is no upload to wait for

    // The uploaded save must contain the player's id at the device's game services (achievements and leaderboards).
    updateGameServiceId(socialNetworkOfSave);

    // "NO" stands for a guest, a player without a login.
    if (socialNetworkOfSave == PellSocApi::NO)
        enqueueGuestSave();
    else
        enqueueAccountSave();
}

void Connection::SaveUpload::enqueueAccountSave() const {
    const auto answered = [upload = *this](const std::string& text, int status) {
        upload.onAnswer(SaveServerRequest::parseAnswer(MOBILE_METHOD_SAVE, text, status).content);
    };
    ServerLoader::getInstance().enqueue(
        MOBILE_BACKEND, [upload = *this] { return upload.createRequest(load(upload.socialNetworkOfSave)); }, answered,
        [upload = *this] { upload.onFailed(); }, ServerLoader::OnCancel::RemoveSilently);
}

// Returns the request that uploads `save` to the save server.
rt::HttpRequest Connection::SaveUpload::createRequest(const rt::Value& save) const {
    return SaveServerRequest{.method = MOBILE_METHOD_SAVE,
                             .save = save,
                             .gameServiceId = save["gs_uid"].text(), // the player's id at the device's game services
                             .socialNetwork = socialNetworkToSend,   // empty if the caller has not named a network
                             // The player's id for the statistics. A guest (a player without a login) sends no such id.
                             .statisticsId = PellSocApi::isNO() ? "" : PellSocApi::KT_network_user_id(),
                             // Whether the server must store this save even if it has a different one from another device.
                             .replacesOtherSave = replacesOtherSave}
        .toHttpRequest();
}

void Connection::SaveUpload::onAnswer(const rt::Value& answer) const {
    if (replacesOtherSave) return; // the server has replaced its save, and nobody waits for this
    if (checkUrgentDialog(answer)) return;
    onSendComplete(answer);
}

void Connection::SaveUpload::onSendComplete(const rt::Value& answer) const {
    onEnded();
    const bool isGuest = PellSocApi::isNO(), isDialogOpen = SyncDialog::isSync;
    if (isSaveConflict(answer) && isGuest && !isDialogOpen) GuestSaveUpload::letPlayerChooseSave(answer);
    Log::i("Try SendAdLinkData 1");
    sendAdLinkData(); // asks for the reward if the player has opened the game through an advertising link
    if (spinner == SpinnerAction::Hide) LevelLoadingPanel::getInstance().hideWithoutCook();
}

void Connection::SaveUpload::onFailed() const {
    onSendMobRequestError(spinner);
    onEnded();
}

void Connection::onSendMobRequestError(SpinnerAction spinner) {
    Log::w("[Connection] onSendMobRequestError!");
    if (spinner == SpinnerAction::Hide) LevelLoadingPanel::getInstance().hideWithoutCook(LevelLoadingPanel::discardSuperImmortal);
}

// -- uploading the guest's save

void Connection::SaveUpload::enqueueGuestSave() const {
    const auto upload = std::make_shared<GuestSaveUpload>(GuestSaveUpload{*this});
    rememberGuestUpload(upload);
    ServerLoader::getInstance().enqueue(
        MOBILE_BACKEND, [upload] { return upload->buildRequest(); },
        [upload](const std::string& text, int status) { upload->handleAnswer(text, status); }, [upload] { upload->onFailed(); },
        ServerLoader::OnCancel::RemoveSilently);
}

// Returns the request that uploads the guest's save. If the save may lack changes that the server has made, returns a request for
// these changes instead, because the upload would delete them. In this case, the function is called again after the answer.
rt::HttpRequest Connection::GuestSaveUpload::buildRequest() {
    const rt::Value save = loadGuestSave();  // the save itself, not a copy
    const bool isGuest = PellSocApi::isNO(); // after a login, the game can no longer ask for the guest's data
    if (isGuest && mayLackServerChanges(save)) return createGuestDataRequest();
    markAsSafeToUpload(save);                // after the upload, the server has the same data as this device
    uploadedData = PlayerDataOnServer(save); // `handleAnswer` needs to know what was uploaded
    return upload.createRequest(save);
}

// Asks the server for the guest's data. `handleGuestDataAnswer` handles the answer.
rt::HttpRequest Connection::GuestSaveUpload::createGuestDataRequest() {
    guestDataRequest = std::make_shared<GuestCommand>(COMMAND_UP);
    return guestDataRequest->buildRequest();
}

void Connection::GuestSaveUpload::handleAnswer(const std::string& text, int status) {
    if (guestDataRequest) return handleGuestDataAnswer(text, status);
    const auto [answer, isAccepted] = SaveServerRequest::parseAnswer(MOBILE_METHOD_SAVE, text, status);
    const bool hasStoredSave = isAccepted && !SaveUpload::isSaveConflict(answer);
    guestSaveOnServer() = hasStoredSave ? uploadedData : PlayerDataOnServer();
    upload.onAnswer(answer);
}

// Called when the server has sent the guest's data (`text`). This data can contain purchases that are missing on this device,
// because an earlier answer was lost. Adds these purchases to the guest's save, and then starts the upload.
void Connection::GuestSaveUpload::handleGuestDataAnswer(const std::string& text, int status) {
    guestDataRequest->handleAnswer(text, status); // adds to the save what only the server has
    const rt::Value save = loadGuestSave();
    throwIfServerChangesAreMissing(save);
    startUpload(save);
}

// Ends the upload with an exception if changes that the server has made may still be missing on this device.
void Connection::GuestSaveUpload::throwIfServerChangesAreMissing(const rt::Value& guestSave) {
    if (mayLackServerChanges(guestSave))
        Command::throwIfServerMayHavePlayerData("the response does not contain the guest's data");
}

// Tells the queue to call `buildRequest` again. Because the save is now marked as safe to upload, `buildRequest` creates the
// upload.
void Connection::GuestSaveUpload::startUpload(const rt::Value& guestSave) {
    markAsSafeToUpload(guestSave);
    guestDataRequest = nullptr; // the next answer belongs to the upload
    ServerLoader::getInstance().sendFollowUpRequest();
}

void Connection::GuestSaveUpload::onFailed() const {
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
    if (mustUpload) SaveUpload{.socialNetworkOfSave = PellSocApi::NO, .spinner = SpinnerAction::Keep}.send();
    hasGuestSentCommand = true; // the caller sends a command next
}

bool Connection::hasServerStoredGuestSave() { return bool(guestSaveOnServer()); }

PlayerDataOnServer& Connection::guestSaveOnServer() {
    static PlayerDataOnServer copy;
    return copy;
}

// -- the guest's choice between the save on this device and the save of another device

// Called when the player has played on two devices without a login, and the saves on these devices differ. Lets the player choose
// one of the two saves. `answer["save"]` is the save of the other device, which the server has sent.
void Connection::GuestSaveUpload::letPlayerChooseSave(const rt::Value& answer) {
    Log::w("onSendComplete:: !!!rewrite!!!"); // "rewrite" is the server's word for this case

    // Read the other device's save. The server can send it as a record, or as a JSON text.
    const rt::Value otherSave =
        answer["save"].isText() ? rt::json::parse(answer["save"].text()).value_or(rt::Value()) : answer["save"];

    // Ignore a damaged save.
    if (!PlayerSave::isComplete(otherSave)) return Log::w("onSendComplete:: the server's copy of the save is invalid");

    // A guest must not get the save of an account.
    const std::string network = otherSave["user"]["sn"].text(); // the account's social network; "no" if there is no account
    const bool isSaveOfAccount = !network.empty() && network != PellSocApi::NO;
    if (isSaveOfAccount) {
        Log::w("onSendComplete:: Save is from SOC!!! It's bad... u_u  r.save.user.sn=" + network);
        return keepSaveOfThisDevice();
    }

    openSaveChoiceDialog(otherSave, answer["device_is_tablet"]);
}

// Opens the dialog in which the guest chooses between the save on this device ("device 1") and `otherSave` ("device 2").
void Connection::GuestSaveUpload::openSaveChoiceDialog(const rt::Value& otherSave, const rt::Value& isOtherDeviceTablet) {
    SyncDialog::onDevice1Callback = keepSaveOfThisDevice;
    SyncDialog::onDevice2Callback = [otherSave] { useSaveOfOtherDevice(otherSave); };
    SyncDialog::rewriteFromServer = rt::Value::record({{"save", otherSave}, {"device_is_tablet", isOtherDeviceTablet}});
    // During a level, the dialog must wait. The map opens it as soon as the player returns there.
    const bool mustWaitForMap = Networking::isPlaying() || passingToMapScreen;
    if (!mustWaitForMap) SyncDialog::checkRewriteFromServer(); // opens the dialog
}

// The player continues with the save on this device. Uploads it, so that it replaces the other device's save on the save server.
// If the other save belongs to an account, the account loses nothing: the game server stores the progress of all accounts.
void Connection::GuestSaveUpload::keepSaveOfThisDevice() {
    Log::i("onSendComplete:: onDevice1Callback() loc->server");
    SaveUpload{.socialNetworkOfSave = PellSocApi::NO, .replacesOtherSave = true}.send();
}

// Called when a guest (a player without a login) has played on two devices, and has chosen the progress from the other device in
// a dialog. Replaces the progress on this device with `otherSave`.
void Connection::GuestSaveUpload::useSaveOfOtherDevice(rt::Value otherSave) {
    Log::i("onSendComplete:: onDevice2Callback() server->loc");
    const SaveTransaction together; // writes all changes to the disk at the end of this function

    // Replace the guest's save on this device. The device also has a save for each social network, and these stay as they are.
    copyDeviceIdsTo(otherSave); // the servers know the guest by these ids
    replaceSave(otherSave, /*network=*/PellSocApi::NO);

    // Show the new progress, unless the player has logged in while the dialog was open.
    const bool hasLoggedIn = !PellSocApi::isNO();
    if (hasLoggedIn) return;
    loadAndShowGuestProgress();
    if (Map::hasInited) updateMapAfterDialog();
}

// Copies to `otherSave` the ids by which the servers know the guest on this device.
void Connection::GuestSaveUpload::copyDeviceIdsTo(rt::Value& otherSave) {
    const rt::Value deviceSave = loadGuestSave(), lastAccountId = deviceSave["user"]["uid"];
    otherSave.set("gs_uid", deviceSave["gs_uid"]); // the guest's id at the device's game services
    otherSave.set(linkedAccountKey, deviceSave[linkedAccountKey]);
    if (lastAccountId.exists()) otherSave["user"].set("uid", lastAccountId);
}

// -- the owner of a save at the device's game services (achievements and leaderboards)

// Called before the game sends the save to the save server. The save must contain the id of the player who is signed in to the
// device's game services (achievements and leaderboards).
void Connection::updateGameServiceId(const std::string& network) {
    const bool isGuest = network == PellSocApi::NO;
    if (isGuest)
        openGuestSaveOfCurrentPlayer(); // each player of the game services has a guest save of their own
    else
        storeGameServiceId(network);
}

// Stores in the account's save who is signed in to the device's game services (achievements and leaderboards).
void Connection::storeGameServiceId(const std::string& network) {
    const std::string player = signedInPlayerId();
    const bool isAlreadyStored = load(network)["gs_uid"].text() == player;
    if (player.empty() || isAlreadyStored) return;
    Log::i("GS pryvyazka:", player); // "connected to the game services"
    Connection::save(rt::Value::record({{"gs_uid", player}}), network);
}

// Several people can play on this device as guests, which means without a login. Each guest has their own save if they sign in to
// the device's game services (achievements and leaderboards). Opens the save of the person who is signed in there.
void Connection::openGuestSaveOfCurrentPlayer() {
    // Do nothing if nobody is signed in, or if the right save is already open.
    const std::string player = signedInPlayerId();
    const std::string ownerOfOpenSave = loadGuestSave()["gs_uid"].text();
    const bool isNobodySignedIn = player.empty(), isOwnSaveOpen = player == ownerOfOpenSave;
    if (isNobodySignedIn || isOwnSaveOpen) return;

    const bool belongsToNobody = ownerOfOpenSave.empty();
    if (belongsToNobody) {
        // From now on, the open save belongs to this player.
        Log::i("GS pryvyazka:", player); // "connected to the game services"
        assignSaveOwner(PellSocApi::NO, player);
    } else if (!Networking::isPlaying()) {
        // The open save belongs to somebody else. So open the player's own save, but not during a level.
        Log::w("GS new gsuid! old:" + ownerOfOpenSave, "new:" + player);
        openSaveOfOtherGuest(player);
    }
}

void Connection::openSaveOfOtherGuest(const std::string& guest) {
    openSaveForPlayer(guest, PellSocApi::NO);
    const bool isGuestPlaying = PellSocApi::isNO(); // false: the player has logged in, so the game shows an account's save
    if (!isGuestPlaying) return;
    loadAndShowGuestProgress();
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
