#include "server/AccountCommand.h"

#include "server/PlayerSave.h"
#include "server/TemporarySave.h"

#include <stdexcept>

namespace hollyfen {

// -- the requests

// A command, for example a purchase, usually takes one request. If the player has made progress without a connection, it takes up
// to three requests. Returns the next one. `save` is the player's progress on this device.
rt::HttpRequest Connection::AccountCommand::createNextRequest(rt::Value save) {
    serverData_ = lastKnownServerData(save); // the server's answer will be compared with this data

    // 1. Ask for the account's data, because the player may also have played on another device.
    if (mustFetchServerData(save)) {
        lastRequest_ = Request::FetchServerData;
        return createHttpRequest(COMMAND_UP); // without a save, "up" only asks for the data
    }

    // 2. Upload the progress from this device.
    if (mustUploadSave(save)) {
        lastRequest_ = Request::UploadSave;
        return createUpload(save);
    }

    // 3. Send the player's command, for example the purchase.
    lastRequest_ = Request::SendCommand;
    return createHttpRequest(name_, parameters_);
}

// If the save has changed without the server, the game must combine it with the account's data, because the player may also have
// played on another device. So the first request asks for this data. The answer to a login always contains it.
bool Connection::AccountCommand::mustFetchServerData(const rt::Value& save) const {
    const bool isFirstRequest = lastRequest_ == Request::None;
    if (!isFirstRequest || isLogin()) return false;
    // An account gets the guest's progress only if the guest has reached a higher level. So ask for the account's level.
    return !PlayerDataOnServer::isSynchronized(save) || mayAccountGetGuestProgress();
}

bool Connection::AccountCommand::mustUploadSave(const rt::Value& save) const {
    const bool hasFetchedServerData = lastRequest_ == Request::FetchServerData;
    // The server must know that a quest is finished before it gets the save, which contains the reward.
    const bool isQuestReport = name_ == COMMAND_QUEST_SAVE;
    return hasFetchedServerData && !isQuestReport && !PlayerDataOnServer::isSynchronized(save);
}

// Creates the request that sends the player's progress to the server.
rt::HttpRequest Connection::AccountCommand::createUpload(rt::Value& save) {
    uploadedSave_ = asServerData(save);
    localChangeCountAtUpload_ = localChangeCount; // shows later whether the player has done something during the upload
    storeServerDataGuesses(save);
    return createHttpRequest(COMMAND_UP, {}, uploadedSave_.asRecord());
}

// If the answer to the upload is lost, for example because the game is closed, the server has either its old data or the uploaded
// save. So stores both on the disk, as a part of `save`. The server's next answer will show which one is right.
void Connection::AccountCommand::storeServerDataGuesses(rt::Value& save) const {
    PlayerDataOnServer::combineGuesses(serverData_, uploadedSave_).writeTo(save);
    SaveTransaction::write();
}

PlayerDataOnServer Connection::AccountCommand::lastKnownServerData(const rt::Value& save) const {
    // If the save has changed since the server's last answer, it contains a copy of the server's data from before the changes.
    return PlayerDataOnServer::isSynchronized(save) ? asServerData(save) : PlayerDataOnServer::readFrom(save);
}

PlayerDataOnServer Connection::AccountCommand::asServerData(const rt::Value& save) const {
    return PlayerDataOnServer(save, unreportedBoosterUses[socialNetwork_]);
}

// -- the answers

// Called when the server has answered one of the command's requests. Sends the next request, or ends the command.
void Connection::AccountCommand::applyAnswer(rt::Value answer) {
    const rt::Value save = load();

    // At the first login on a device, the player gets a temporary save. The answer replaces it with the account's progress.
    const bool isFirstLogin = TemporarySave::isTemporary(save);
    if (isFirstLogin) return onFirstLogin(answer, save);

    // Add to the answer what the player has won and spent on this device.
    addProgressOfThisDevice(answer, save);

    // Before a purchase, for example, the game may have to upload the save. The purchase itself is then another request.
    if (needsAnotherRequest(answer, save))
        sendNextRequest(answer, save);
    else
        endCommandWithAnswer(answer);
}

// Ends the first login on this device. Until now, the player had a temporary save, which began like the save of a new player.
// Everything that the player has won since then is added to the account's progress in `answer`.
void Connection::AccountCommand::onFirstLogin(rt::Value answer, rt::Value save) {
    const bool isAnswerValid = TemporarySave::isValidLoginAnswer(answer);
    if (isAnswerValid) TemporarySave::makePermanent(save);
    PlayerSave::removeInvalidMembers(answer);
    serverData_ = isAnswerValid ? TemporarySave::initialData() : PlayerDataOnServer();
    mergeSaveInto(answer, save, serverData_);
    endCommandWithAnswer(answer);
}

// The server has sent the account's data, `answer`. Removes damaged data from it, and adds what the player has won and spent on
// this device.
void Connection::AccountCommand::addProgressOfThisDevice(rt::Value answer, const rt::Value& save) {
    const bool isPlayerDataIntact = PlayerSave::removeInvalidMembers(answer, save);
    if (lastRequest_ == Request::UploadSave)
        mergeAfterUpload(answer, isPlayerDataIntact); // adds only what the server has not stored
    else
        addChangesSinceLastAnswer(answer);
}

// Returns true if the command needs another request after this answer.
bool Connection::AccountCommand::needsAnotherRequest(const rt::Value& answer, const rt::Value& save) const {
    if (needsErrorDialog(answer)) return false;           // for example, the server demands a newer version of the game
    if (name_ == COMMAND_UP) return mustUploadSave(save); // this command only exchanges the player's progress
    const bool wasOnlyPreparation = lastRequest_ == Request::FetchServerData || lastRequest_ == Request::UploadSave;
    return wasOnlyPreparation; // the player's command has not been sent yet
}

// The server has answered one of the command's requests, and the command needs another one. Writes the answer into the save, and
// sends the next request.
void Connection::AccountCommand::sendNextRequest(const rt::Value& answer, const rt::Value& save) {
    // If the server has not sent the account's data, an upload could delete progress from another device.
    const bool hasProgressToUpload = !PlayerDataOnServer::isSynchronized(save);
    const bool isAccountDataMissing = lastRequest_ == Request::FetchServerData && !containsPlayerData(answer);
    const bool isUploadRisky = hasProgressToUpload && isAccountDataMissing;

    parseResponse(answer);                                // writes the answer into the save
    if (isUploadRisky) throwUnlessAccountIsEmpty(answer); // the exception ends the command
    ServerLoader::getInstance().sendFollowUpRequest();
}

// The server has not sent the account's data. Throws an exception, unless the account seems to be empty.
void Connection::AccountCommand::throwUnlessAccountIsEmpty(const rt::Value& answer) {
    constexpr const char* reason = "the response does not contain the data of this account";
    const bool isRefused = answer["error"].exists();
    if (isRefused) throw std::runtime_error(reason);
    throwIfServerMayHavePlayerData(reason);
}

// The game has uploaded the player's progress, and the server has answered with the account's data. Adds to `answer` what the
// player has won and spent on this device and the server has not stored, for example because it happened during the upload.
//
// `isPlayerDataIntact`: false if damaged data was removed from the answer.
void Connection::AccountCommand::mergeAfterUpload(rt::Value answer, bool isPlayerDataIntact) const {
    const rt::Value save = load();
    const bool isUploadStored = hasServerStoredUpload(answer); // before the next line, which changes `answer`
    mergeSaveInto(answer, save, serverDataAfterUpload(answer, isUploadStored));
    const bool hasChangedSinceUpload = localChangeCount != localChangeCountAtUpload_;
    if (isUploadStored && isPlayerDataIntact && !hasChangedSinceUpload) PlayerDataOnServer::markAsSynchronized(save);
}

// The server does not say whether it has stored the upload. But its answer contains the account's data, which is then more
// similar to the upload than to the server's older data.
bool Connection::AccountCommand::hasServerStoredUpload(const rt::Value& answer) const {
    const int differenceFromUpload = uploadedSave_.differenceScore(answer);
    const int differenceFromOlderData = serverData_.differenceScore(answer);
    return containsPlayerData(answer) && differenceFromUpload <= differenceFromOlderData;
}

PlayerDataOnServer Connection::AccountCommand::serverDataAfterUpload(const rt::Value& answer, bool isUploadStored) const {
    if (isUploadStored) return uploadedSave_;
    const bool isRefused = answer["error"].exists();
    if (isRefused) return serverData_;
    return PlayerDataOnServer::combineGuesses(serverData_, uploadedSave_); // uncertain
}

// It is unknown which data the server had before it sent `answer`, because an older version of the game has changed the save. So
// this function returns the lowest possible amounts of gold, lives and boosters. Everything above them counts as won on this
// device, so the player gets too much rather than too little.
PlayerDataOnServer Connection::AccountCommand::guessPreviousServerData(const rt::Value& answer, const rt::Value& save) {
    const PlayerDataOnServer sameAsSave(save), sameAsAnswer = sameAsSave.updatedWith(answer);
    return PlayerDataOnServer::combineGuesses(sameAsAnswer, sameAsSave).withLowestAmounts();
}

// -- merging the server's data with the save

// Adds to `answer` what the player has won and spent on this device since the server's previous answer.
void Connection::AccountCommand::addChangesSinceLastAnswer(rt::Value& answer) {
    const rt::Value save = load();
    if (!serverData_) serverData_ = guessPreviousServerData(answer, save);
    mergeSaveInto(answer, save, serverData_);
}

// The server has sent the account's data, `answer`, which will replace the data on this device. So that the player loses nothing,
// first adds to `answer` what the player has won and spent on this device without the server knowing.
//
// `serverDataBefore`: the account's data before this answer. Whatever differs from it in the save has changed on this device.
void Connection::AccountCommand::mergeSaveInto(rt::Value answer, rt::Value save,
                                               const PlayerDataOnServer& serverDataBefore) const {
    if (containsPlayerData(answer)) resetAnswersWithoutPlayerData();
    const PlayerDataOnServer serverDataNow = serverDataBefore.updatedWith(answer); // without the changes that are added below
    const int accountLevel = answer["user"]["level"].integer();
    addLocalChanges(answer, save, serverDataBefore);
    addGuestProgress(answer, save, accountLevel); // only if the player has reached a higher level than this as a guest
    storeServerData(serverDataNow, answer);
}

void Connection::AccountCommand::addLocalChanges(rt::Value answer, const rt::Value& save,
                                                 const PlayerDataOnServer& serverDataBefore) const {
    // The player's command may use a booster. Both the game and the server have already removed it, so it is not a local change.
    const bool wasPlayersCommandSent = mayHaveBeenExecuted();
    const PlayerDataOnServer dataToCompare = wasPlayersCommandSent ? serverDataBefore.afterUsing(usedBooster_) : serverDataBefore;
    dataToCompare.addLocalChangesTo(answer, save);
}

// If the player was a guest and has logged in to this account for the first time, the account may get the guest's progress. Adds
// this progress to `answer`.
void Connection::AccountCommand::addGuestProgress(rt::Value answer, rt::Value save, int accountLevel) const {
    // The server gets the guest's progress when the game uploads the save. So add it only if an upload follows.
    const bool isUploadNext = isLogin() || lastRequest_ == Request::FetchServerData;
    if (!isUploadNext || !containsPlayerData(answer)) return;
    const bool isAdded = mergeGuestProgress(answer, accountLevel); // only if the guest has reached a higher level
    if (isAdded) PlayerDataOnServer::markAsChanged(save);
}

// The game will now write `answer` into the save: the account's data, and what the player has won and spent on this device. If
// the server does not know all of this yet, the save must also contain a copy of the server's data (`serverData`). The game later
// compares the two, and sends the difference.
void Connection::AccountCommand::storeServerData(const PlayerDataOnServer& serverData, const rt::Value& answer) const {
    rt::Value save = load();
    const bool hasSaveChanged = !PlayerDataOnServer::isSynchronized(save); // false: the save just takes over the server's data
    if (isServerUpToDate(serverData, answer, save))
        PlayerDataOnServer::markAsSynchronized(save); // there is nothing to send
    else if (hasSaveChanged && serverData)
        serverData.writeTo(save);
}

// Returns true if the server has the same data that the save will have as soon as the game has written `answer` into it.
bool Connection::AccountCommand::isServerUpToDate(const PlayerDataOnServer& serverData, const rt::Value& answer,
                                                  const rt::Value& save) const {
    const PlayerDataOnServer futureSave = asServerData(save).updatedWith(answer);
    return containsPlayerData(answer) && serverData.matches(futureSave);
}

// -- the end of the command

void Connection::AccountCommand::onRequestNotExecuted() {
    // The server still has its old data. Remove the uploaded save, which `createUpload` has stored as a second possible version.
    if (lastRequest_ == Request::UploadSave) {
        rt::Value save = load(socialNetwork_);
        serverData_.writeTo(save);
    }
    lastRequest_ = Request::None;
}

void Connection::AccountCommand::onFailed() {
    const SaveTransaction together;
    Command::onFailed();
    // The server may have carried out the request. So mark the save as not synchronized: the next command then first asks for the
    // server's data. This is not needed after a login, because a login changes nothing on the server.
    const bool mayServerHaveChanged = lastRequest_ != Request::None && !isLogin();
    if (mayServerHaveChanged) checkSocNetLost(socialNetwork_);
}

} // namespace hollyfen
