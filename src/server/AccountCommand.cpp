#include "server/AccountCommand.h"

#include "server/SaveRecord.h"
#include "server/ServerLoader.h"
#include "server/TemporarySave.h"

#include <stdexcept>

namespace hollyfen {

// -- the requests

// The player has done something that the server must know, for example bought an item. The game may need up to three requests to
// tell the server, one after the other. This function creates the next one.
rt::HttpRequest Connection::AccountCommand::createNextRequest(rt::Value save) {
    const bool isSynchronized = KnownServerData::isSynchronized(save);
    if (isSynchronized)
        serverData_ = asServerData(save); // the server has the same data as the save
    else
        serverData_ = KnownServerData::readFrom(save); // the server has older data; the save contains a copy of it
    lastRequest_ = nextRequest(isSynchronized);
    switch (lastRequest_) {
    case Request::FetchServerData: // ask for the account's data, because the player may have played on another device
        return createHttpRequest(COMMAND_UP);
    case Request::UploadSave: // then send what the player has won and spent on this device
        return createUpload(save);
    default: // finally, send the player's command
        return createHttpRequest(name_, parameters_);
    }
}

// A login is a single request. For any other command, the game may first have to fetch the server's data and upload the save.
Connection::AccountCommand::Request Connection::AccountCommand::nextRequest(bool isSynchronized) const {
    if (name_ == COMMAND_AUTH) return Request::LogIn;
    if (lastRequest_ == Request::None) {
        // An account gets the guest's progress only if the guest has reached a higher level. So ask for the account's level.
        const bool needsServerData = !isSynchronized || isGuestProgressOffered();
        return needsServerData ? Request::FetchServerData : Request::SendCommand;
    }
    // The server must know that a quest is finished before it gets the save, which contains the reward.
    const bool mustUploadSave = !isSynchronized && name_ != COMMAND_QUEST_SAVE;
    if (lastRequest_ == Request::FetchServerData && mustUploadSave) return Request::UploadSave;
    return Request::SendCommand;
}

// Sends the player's progress to the server before the player's command, for example a purchase.
rt::HttpRequest Connection::AccountCommand::createUpload(rt::Value save) {
    uploadedSave_ = asServerData(save);
    // Until the answer arrives, the server has either its old data or the uploaded save. Store both versions in the save, because
    // the game may be closed before the answer.
    KnownServerData::eitherOf(serverData_, uploadedSave_).writeTo(save);
    SaveTransaction::write();
    localChangesBeforeUpload_ = localChangeCount;
    return createHttpRequest(COMMAND_UP, {}, uploadedSave_.asRecord());
}

KnownServerData Connection::AccountCommand::asServerData(const rt::Value& save) const {
    return KnownServerData(save, unreportedBoosterUses[network_]);
}

// In spite of its name, `repeatRequest` does not send the last request again: `buildRequest` creates the next one.
void Connection::AccountCommand::sendNextRequest() { ServerLoader::getInstance().repeatRequest(); }

// -- the answers

void Connection::AccountCommand::applyAnswer(rt::Value answer) {
    const rt::Value save = load();
    if (TemporarySave::isTemporary(save)) return onFirstLogin(answer, save); // no login to this account has succeeded yet
    const bool isAnswerValid = SaveRecord::removeInvalidMembers(answer, save);
    switch (lastRequest_) {
    case Request::FetchServerData: return onServerDataFetched(answer);
    case Request::UploadSave: return onSaveUploaded(answer, isAnswerValid);
    default: return onCommandSent(answer);
    }
}

// Ends the first login on this device. Until now, the player had a temporary save, which began like the save of a new player.
// Everything that the player has won since then is added to the account's progress in `answer`.
void Connection::AccountCommand::onFirstLogin(rt::Value answer, rt::Value save) {
    const bool isAnswerValid = TemporarySave::isValidLoginAnswer(answer);
    if (isAnswerValid) TemporarySave::makePermanent(save);
    SaveRecord::removeInvalidMembers(answer);
    serverData_ = isAnswerValid ? TemporarySave::newPlayerData() : KnownServerData();
    mergeSaveInto(answer, save, serverData_);
    endWithAnswer(answer);
}

// Before sending the player's command, for example a purchase, the game has asked the server for the account's data: the player
// may also have played on another device. Combines this data, `answer`, with the progress on this device.
void Connection::AccountCommand::onServerDataFetched(rt::Value answer) {
    const rt::Value save = load();
    const bool hasPlayerData = containsPlayerData(answer); // before the next line, which changes `answer`
    addChangesSinceLastAnswer(answer, save);
    const bool mustUploadSave = !KnownServerData::isSynchronized(save);

    // The command "up" only combines the progress, so it may already be finished.
    const bool isFinished = name_ == COMMAND_UP && !mustUploadSave;
    if (isFinished || hasBlockingError(answer)) return endWithAnswer(answer); // also writes the answer into the save

    parseResponse(answer); // writes the combined progress into the save
    // If the server has not sent the account's data, an upload could delete progress from another device. An exception then ends
    // the command.
    if (mustUploadSave && !hasPlayerData) throwIfUploadIsUnsafe(answer);
    sendNextRequest();
}

// The server has not sent the account's data. But if several answers in a row lack this data, the server seems to have none, and
// the upload is safe.
void Connection::AccountCommand::throwIfUploadIsUnsafe(const rt::Value& answer) {
    const bool isRefused = answer["error"].exists(); // an error message does not count as an answer without data
    const int answersWithoutData = isRefused ? 0 : countAnswerWithoutPlayerData();
    if (answersWithoutData < maxAnswersWithoutPlayerData)
        throw std::runtime_error("the response does not contain the data of this account");
}

// The game has uploaded the save. The next request sends the player's command.
void Connection::AccountCommand::onSaveUploaded(rt::Value answer, bool isPlayerDataIntact) {
    mergeAfterUpload(answer, isPlayerDataIntact);
    const bool isFinished = name_ == COMMAND_UP; // this command only asks for the account's data and uploads the save
    if (isFinished || hasBlockingError(answer)) return endWithAnswer(answer);
    parseResponse(answer); // writes the merged data into the save
    sendNextRequest();
}

// The game has uploaded the player's progress, and the server has answered with the account's data. Adds to `answer` what the
// player has won and spent on this device and the server has not stored, for example because it happened during the upload.
//
// `isPlayerDataIntact`: false if damaged data was removed from the answer.
void Connection::AccountCommand::mergeAfterUpload(rt::Value answer, bool isPlayerDataIntact) const {
    const rt::Value save = load();
    const bool isUploadStored = hasStoredUpload(answer); // before the next line, which changes `answer`
    mergeSaveInto(answer, save, serverDataAfterUpload(answer, isUploadStored));
    const bool hasChangedSinceUpload = localChangeCount != localChangesBeforeUpload_;
    if (isUploadStored && isPlayerDataIntact && !hasChangedSinceUpload) KnownServerData::markAsSynchronized(save);
}

// The server does not say whether it has stored the upload. But its answer contains the account's data, which is then more
// similar to the upload than to the server's older data.
bool Connection::AccountCommand::hasStoredUpload(const rt::Value& answer) const {
    const int differenceFromUpload = uploadedSave_.differenceFrom(answer);
    const int differenceFromOlderData = serverData_.differenceFrom(answer);
    return containsPlayerData(answer) && differenceFromUpload <= differenceFromOlderData;
}

KnownServerData Connection::AccountCommand::serverDataAfterUpload(const rt::Value& answer, bool isUploadStored) const {
    if (isUploadStored) return uploadedSave_;
    const bool isRefused = answer["error"].exists();
    if (isRefused) return serverData_;
    return KnownServerData::eitherOf(serverData_, uploadedSave_); // uncertain
}

void Connection::AccountCommand::onCommandSent(rt::Value answer) {
    const rt::Value save = load();
    addChangesSinceLastAnswer(answer, save);
    endWithAnswer(answer);
}

// It is unknown which data the server had before it sent `answer`, because an older version of the game has changed the save. So
// this function returns the lowest possible amounts of gold, lives and boosters. Everything above them counts as won on this
// device, so the player gets too much rather than too little.
KnownServerData Connection::AccountCommand::guessServerDataBefore(const rt::Value& answer, const rt::Value& save) {
    const KnownServerData sameAsSave(save), sameAsAnswer = sameAsSave.updatedWith(answer);
    return KnownServerData::eitherOf(sameAsAnswer, sameAsSave).withLowestAmounts();
}

// -- merging the server's data with the save

// Adds to `answer` what the player has won and spent on this device since the server's previous answer.
void Connection::AccountCommand::addChangesSinceLastAnswer(rt::Value answer, rt::Value save) {
    if (!serverData_) serverData_ = guessServerDataBefore(answer, save);
    mergeSaveInto(answer, save, serverData_);
}

// The server has sent the account's data, `answer`, which will replace the data on this device. So that the player loses nothing,
// first adds to `answer` what the player has won and spent on this device without the server knowing.
//
// `serverDataBefore`: the account's data before this answer. Whatever differs from it in the save has changed on this device.
void Connection::AccountCommand::mergeSaveInto(rt::Value answer, rt::Value save, const KnownServerData& serverDataBefore) const {
    if (containsPlayerData(answer)) onPlayerDataReceived();
    const KnownServerData serverDataNow = serverDataBefore.updatedWith(answer); // without the changes that are added below
    const int accountLevel = answer["user"]["level"].integer();
    addLocalChanges(answer, save, serverDataBefore);
    addGuestProgress(answer, save, accountLevel); // only if the player has reached a higher level than this as a guest
    storeServerData(serverDataNow, answer);
}

void Connection::AccountCommand::addLocalChanges(rt::Value answer, const rt::Value& save,
                                                 const KnownServerData& serverDataBefore) const {
    // The player's command may use a booster. Both the game and the server have already removed it, so it is not a local change.
    const bool wasPlayersCommandSent = mayBeCarriedOut();
    const KnownServerData dataToCompare =
        wasPlayersCommandSent ? serverDataBefore.afterUsing(options_.boosterId) : serverDataBefore;
    dataToCompare.addLocalChangesTo(answer, save);
}

// If the player was a guest and has logged in to this account for the first time, the account may get the guest's progress. Adds
// this progress to `answer`.
void Connection::AccountCommand::addGuestProgress(rt::Value answer, rt::Value save, int accountLevel) const {
    // The server gets the guest's progress when the game uploads the save. So add it only if an upload follows.
    const bool isUploadNext = lastRequest_ == Request::LogIn || lastRequest_ == Request::FetchServerData;
    if (!isUploadNext || !containsPlayerData(answer)) return;
    const bool isAdded = mergeGuestProgress(answer, accountLevel); // only if the guest has reached a higher level
    if (isAdded) KnownServerData::markAsChanged(save);
}

// The save on this device will soon contain `newData`: the server's data, and what the player has won and spent on this device.
// If the server does not have all of this yet, stores a copy of the server's data in the save. By comparing the two, the game
// later finds out what it still has to send.
void Connection::AccountCommand::storeServerData(const KnownServerData& serverData, const rt::Value& newData) const {
    rt::Value save = load();
    const KnownServerData futureSave = asServerData(save).updatedWith(newData);
    const bool hasServerEverything = containsPlayerData(newData) && serverData.matches(futureSave);
    if (hasServerEverything) return KnownServerData::markAsSynchronized(save);

    // If nothing has changed on this device, the save just takes over the server's data, and needs no copy.
    const bool hasLocalChanges = !KnownServerData::isSynchronized(save);
    const bool isServerDataKnown = bool(serverData);
    if (hasLocalChanges && isServerDataKnown) serverData.writeTo(save);
}

// -- the end of the command

void Connection::AccountCommand::markAsNotCarriedOut() {
    // The server still has its old data. Remove the uploaded save, which `createUpload` has stored as a second possible version.
    if (lastRequest_ == Request::UploadSave) serverData_.writeTo(load(network_));
    lastRequest_ = Request::None;
}

void Connection::AccountCommand::onFailed() {
    const SaveTransaction together;
    Command::onFailed();
    // The server may have carried out the request. So mark the save as not synchronized: the next command then first asks for the
    // server's data. This is not needed after a login, because a login changes nothing on the server.
    const bool mayServerHaveChanged = lastRequest_ != Request::None && lastRequest_ != Request::LogIn;
    if (mayServerHaveChanged) checkSocNetLost(network_);
}

} // namespace hollyfen
