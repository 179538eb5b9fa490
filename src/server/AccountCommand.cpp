#include "server/AccountCommand.h"

#include "server/SaveRecord.h"
#include "server/ServerLoader.h"
#include "server/TemporarySave.h"

#include <stdexcept>

namespace hollyfen {

// -- the requests

// Called up to three times for one command: the game may first have to get the server's data and upload the save.
rt::HttpRequest Connection::AccountCommand::createNextRequest(rt::Value save) {
    const bool isSynchronized = KnownServerData::isSynchronized(save); // true if the server has the same data as the save
    serverData_ = isSynchronized ? completeDataOf(save) : KnownServerData::readFrom(save);
    lastRequest_ = nextRequest(isSynchronized);
    switch (lastRequest_) {
    case Request::FetchServerData: return createHttpRequest(COMMAND_UP);
    case Request::UploadSave: return createUpload(save);
    default: return createHttpRequest(name_, parameters_);
    }
}

Connection::AccountCommand::Request Connection::AccountCommand::nextRequest(bool isSynchronized) const {
    if (name_ == COMMAND_AUTH) return Request::LogIn;
    const bool isFirstRequest = lastRequest_ == Request::None;
    if (isFirstRequest && (!isSynchronized || isGuestProgressOffered())) return Request::FetchServerData;
    // The server must know that a quest is finished before it gets the save, which contains the reward.
    const bool mustUploadSave = !isSynchronized && name_ != COMMAND_QUEST_SAVE;
    if (lastRequest_ == Request::FetchServerData && mustUploadSave) return Request::UploadSave;
    return Request::SendCommand;
}

rt::HttpRequest Connection::AccountCommand::createUpload(rt::Value save) {
    uploadedSave_ = completeDataOf(save);
    // Until the answer arrives, the server has either its old data or the uploaded save. Store both versions in the save, because
    // the game may be closed before the answer.
    KnownServerData::eitherOf(serverData_, uploadedSave_).writeTo(save);
    SaveTransaction::write();
    localChangesBeforeUpload_ = localChangeCount;
    return createHttpRequest(COMMAND_UP, {}, uploadedSave_);
}

KnownServerData Connection::AccountCommand::completeDataOf(const rt::Value& save) const {
    return KnownServerData(save, unreportedBoosterUses[network_]);
}

// -- the answers

void Connection::AccountCommand::applyAnswer(rt::Value answer) {
    const rt::Value save = load();
    if (TemporarySave::isTemporary(save)) return onFirstLogin(answer, save);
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
    mergeWithSave(answer, save, serverData_);
    endWithAnswer(answer);
}

// Merges the server's data with the save. The next request then uploads the merged save or sends the player's command.
void Connection::AccountCommand::onServerDataFetched(rt::Value answer) {
    const rt::Value save = load();
    const bool hasPlayerData = containsPlayerData(answer);
    mergeWithSave(answer, save, findServerDataBefore(answer, save));
    const bool isSynchronized = KnownServerData::isSynchronized(save);
    const bool isUpDone = name_ == COMMAND_UP && isSynchronized; // the player's command was "up", which was just sent
    if (isUpDone || hasBlockingError(answer)) return endWithAnswer(answer);

    parseResponse(answer);
    // Without the server's data, do not upload the save, because it could overwrite progress from another device. So let the
    // command fail. Upload the save anyway if the data was missing in several answers in a row.
    if (!hasPlayerData && !isSynchronized) {
        const bool isRefused = answer["error"].exists();
        const int missingAnswers = isRefused ? 0 : countAnswerWithoutPlayerData(); // a refusal does not count
        if (missingAnswers < maxAnswersWithoutPlayerData)
            throw std::runtime_error("the response does not contain the data of this account");
    }
    ServerLoader::getInstance().repeatRequest();
}

// The server does not say whether it has accepted the uploaded save. So this function finds it out from the data in the answer.
// The next request then sends the player's command.
void Connection::AccountCommand::onSaveUploaded(rt::Value answer, bool isAnswerValid) {
    const rt::Value save = load();
    const KnownServerData& oldData = serverData_;
    const bool isAccepted = containsPlayerData(answer) && !oldData.isCloserTo(answer, uploadedSave_);
    const bool isRefused = answer["error"].exists();
    if (isAccepted)
        mergeWithSave(answer, save, uploadedSave_);
    else if (isRefused)
        mergeWithSave(answer, save, oldData);
    else
        mergeWithSave(answer, save, KnownServerData::eitherOf(oldData, uploadedSave_)); // still uncertain

    const bool hasChangedSinceUpload = localChangeCount != localChangesBeforeUpload_;
    if (isAccepted && isAnswerValid && !hasChangedSinceUpload) KnownServerData::markAsSynchronized(save);

    const bool isUpDone = name_ == COMMAND_UP; // the player's command was "up", which was just sent
    if (isUpDone || hasBlockingError(answer)) return endWithAnswer(answer);
    parseResponse(answer);
    ServerLoader::getInstance().repeatRequest();
}

void Connection::AccountCommand::onCommandSent(rt::Value answer) {
    const rt::Value save = load();
    serverData_ = findServerDataBefore(answer, save);
    mergeWithSave(answer, save, serverData_);
    endWithAnswer(answer);
}

// Returns the data that the server had before it sent `answer`.
KnownServerData Connection::AccountCommand::findServerDataBefore(const rt::Value& answer, const rt::Value& save) const {
    if (serverData_) return serverData_;
    // An older version of the game has changed this save without storing the server's data. So assume that the server had the
    // lowest possible amounts of gold, lives and boosters. Everything above these amounts counts as won on this device, and is
    // added to the account. If the assumption is wrong, the player gets too much rather than too little.
    const KnownServerData sameAsSave(save), sameAsAnswer = sameAsSave.updatedWith(answer);
    return KnownServerData::eitherOf(sameAsAnswer, sameAsSave).withLowestAmounts();
}

// -- merging the server's data with the save

// Adds to `answer` what the player has won and spent on this device, and the server does not know yet. `parseResponse` can then
// write `answer` into the save without losing these changes. To find the changes, this function compares the save with
// `serverDataBefore`, the data that the server had before the answer.
void Connection::AccountCommand::mergeWithSave(rt::Value answer, rt::Value save, const KnownServerData& serverDataBefore) const {
    if (containsPlayerData(answer)) answersWithoutPlayerData_ = 0;
    const int accountLevel = answer["user"]["level"].integer(); // the level without the progress that is added below
    const KnownServerData serverDataNow = serverDataBefore.updatedWith(answer);

    // The player's command may use a booster. Both the game and the server have already removed it, so it is not a local change.
    const bool isPlayersCommand = mayBeCarriedOut();
    const KnownServerData dataToCompare = isPlayersCommand ? serverDataBefore.afterUsing(options_.boosterId) : serverDataBefore;
    dataToCompare.addLocalChangesTo(answer, save);

    // The account may also get a guest's progress. Add it only if the game uploads the merged save next.
    const bool isUploadNext = lastRequest_ == Request::LogIn || lastRequest_ == Request::FetchServerData;
    const bool hasGuestProgress = isUploadNext && containsPlayerData(answer) && mergeGuestProgress(answer, accountLevel);
    if (hasGuestProgress) KnownServerData::markAsChanged(save);

    storeServerData(serverDataNow, answer);
}

// Stores in the save whether the server has the same data. If not, also stores the server's data, because the next command
// compares the save with it to find the changes that the server does not know. `mergedAnswer` is not in the save yet, but will be
// written into it next.
void Connection::AccountCommand::storeServerData(const KnownServerData& serverData, const rt::Value& mergedAnswer) const {
    rt::Value save = load();
    const KnownServerData mergedSave = completeDataOf(save).updatedWith(mergedAnswer);
    const bool hasServerSameData = containsPlayerData(mergedAnswer) && serverData.matches(mergedSave.onlyVersion());
    if (hasServerSameData)
        KnownServerData::markAsSynchronized(save);
    else if (!KnownServerData::isSynchronized(save) && serverData)
        serverData.writeTo(save);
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
