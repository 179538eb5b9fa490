#include "server/Command.h"

#include "base/Base64.h"
#include "base/VersionGame.h"
#include "base/log/Log.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Json.h"
#include "server/SaveRecord.h"
#include "server/ServerLoader.h"
#include "server/TemporarySave.h"
#include "social/PellSocApi.h"

#include <stdexcept>
#include <utility>

namespace hollyfen {
namespace {

int answersWithoutPlayerData = 0; // number of answers in a row without the player's data

bool containsPlayerData(const rt::Value& answer) {
    return answer["user"].has("coins") && answer["user"].has("level") && !answer["error"].exists();
}

} // namespace

Connection::Command::Command(std::string command, const rt::Value& parameters, CommandOptions outcome)
    : name(std::move(command)), parameters_(parameters.copy()), options_(std::move(outcome)), network_(PellSocApi::network()) {}

// -- the request

// Creates the request for the next step. A command of an account may need three steps, because the save on this device and the
// account's data on the server may differ: the first step gets the server's data, the second one uploads the merged save, and the
// third one sends the player's command. See `Command.h`.
rt::HttpRequest Connection::Command::buildRequest() {
    throwIfAccountChanged();
    const rt::Value save = load();
    throwIfSaveMustNotBeSent(save);
    step_ = nextStep(KnownServerData::isSynchronized(save));
    storeExpectedServerData(save);

    const std::string command = requestName(); // "up" in the first two steps
    const rt::Value parameters = step_ == Step::SendCommand ? parameters_ : rt::Value();
    // In the second step, `expectedServerData_` is the save, because the server should have the same data after the upload.
    const KnownServerData saveToUpload = step_ == Step::SendSave ? expectedServerData_ : KnownServerData();
    const rt::Value record = commandRecord(command, parameters, saveToUpload);
    Log::i("[Connection] sendCommand ::", command, command == name ? "" : "before " + name, network_, record["user_id"].text());
    // Replace non-ASCII characters by escape sequences, because `Base64::Encode` keeps only one byte of each character.
    const std::string json = rt::json::write(record, {.asciiOnly = true});
    return ServerLoader::createRequest(commandServerUrl(),
                                       {{"data", VersionGame::SECURE ? Base64::Encode(json) : json}, {"command", command}});
}

void Connection::Command::throwIfAccountChanged() const {
    if (network_ != PellSocApi::network()) throw std::runtime_error("the player has switched to another account");
}

void Connection::Command::throwIfSaveMustNotBeSent(const rt::Value& save) const {
    // Another player may have logged in since the save was opened.
    const std::string owner = saveOwnerId(), player = getUserID();
    const bool isLoggedIn = !isGuest() && !player.empty() && player != "0";
    if (isLoggedIn && !owner.empty() && owner != player) throw std::runtime_error("the save belongs to another player");
    if (TemporarySave::isTemporary(save) && name != COMMAND_AUTH)
        throw std::runtime_error("the server has not sent the data of this account yet");
}

Connection::Command::Step Connection::Command::nextStep(bool isSynchronized) const {
    if (isGuest() || name == COMMAND_AUTH) return Step::SendCommand;
    const bool isFirstStep = step_ == Step::None;
    if (isFirstStep && (!isSynchronized || isGuestProgressOffered())) return Step::FetchServerData;
    // Quests must reach the server before the save, see `uploadQuestsIfNeeded`.
    const bool needsSave = !isSynchronized && name != COMMAND_QUEST_SAVE;
    return step_ == Step::FetchServerData && needsSave ? Step::SendSave : Step::SendCommand;
}

// Must be called before each request. Stores in this object which data the server should have when it carries out the request
// (`expectedServerData_`), and which data it has according to the save (`storedServerData_`).
//
// After an upload or a guest's command, it is uncertain which of the two the server has until the answer arrives. So also stores
// both in the save, because the game may be closed before the answer.
void Connection::Command::storeExpectedServerData(rt::Value save) {
    storedServerData_ = KnownServerData::readFrom(save);
    expectedServerData_ = findExpectedServerData(save);
    if (isGuest()) {
        if (!expectedServerData_) throw std::runtime_error("it is unknown what the server's copy of this guest's save contains");
        guestSaveOnServer() = {}; // unknown until the server answers, because the command may change the guest's data
    }
    const bool isUncertainUntilAnswer = isGuest() || step_ == Step::SendSave;
    if (isUncertainUntilAnswer) storedServerData_.withVersionsOf(expectedServerData_).writeTo(save);
    SaveTransaction::write();
    localChangeCountAtRequest_ = localChangeCount;
}

KnownServerData Connection::Command::findExpectedServerData(const rt::Value& save) const {
    if (isGuest()) {
        // A guest's save contains a copy of the server's data only if an earlier answer was lost. The game must then ask for the
        // guest's data with the command "up" before it can send other commands.
        const bool wasEarlierAnswerLost = bool(storedServerData_);
        const bool asksForServerData = name == COMMAND_UP;
        return wasEarlierAnswerLost && asksForServerData ? storedServerData_ : guestSaveOnServer();
    }
    const bool isUpload = step_ == Step::SendSave;
    const bool hasServerSameData = isUpload || KnownServerData::isSynchronized(save);
    return hasServerSameData ? KnownServerData(save, unreportedBoosterUses[network_]) : storedServerData_;
}

// -- the answer

bool Connection::Command::handleAnswer(const std::string& body, int status) {
    throwIfAccountChanged();
    const std::string text = VersionGame::SECURE ? Base64::Decode(body) : body;
    // The first steps of a command send the command "up" instead of the player's command. If the server answers them with
    // "error", it has not refused the player's command. This answer is then treated like an unreadable one, which throws an
    // exception below.
    const bool wasPlayersCommandSent = requestName() == name;
    if (text == "error" && wasPlayersCommandSent) {
        onRefused();
        return true;
    }
    const rt::Value answer = ServerLoader::checkedAnswer(rt::json::parse(text).value_or(rt::Value()), status);
    if (!answer.isRecord()) throw std::runtime_error("not a valid response from the game server");
    Log::i("[Connection] answer ::", name, Log::shortenedJson(answer));
    if (options_.onlyFriendsData) {
        options_.onAnswer(SaveRecord::selectMembers(
            answer, {"instance", "friends_level", "vip_friends", "collected_friends", "friends_jammed"}));
        return true;
    }
    return finishStep(answer);
}

// Applies the answer to the last request. Returns true if this was the command's last step.
bool Connection::Command::finishStep(const rt::Value& answer) {
    const SaveTransaction together;
    const bool hasPlayerData = mergeWithSave(answer);
    const bool isSynchronized = KnownServerData::isSynchronized(load());
    const bool isRefused = answer["error"].exists();
    // The steps before `SendCommand` send the command "up". If the player's command is "up" too, it is done as soon as the save
    // is uploaded or needs no upload.
    const bool isUpDone = name == COMMAND_UP && (step_ == Step::SendSave || isSynchronized);
    const bool wasLastStep = step_ == Step::SendCommand || isUpDone || hasBlockingError(answer);
    if (wasLastStep) {
        if (isRefused) markAsNotCarriedOut();
        endWithCallback([this, &answer] { options_.onAnswer ? options_.onAnswer(answer) : void(parseResponse(answer)); });
        return true;
    }

    parseResponse(answer);
    // The next step uploads the save. If the game does not know the server's data, the upload could overwrite progress from
    // another device. So let the command fail. Upload the save anyway if the data was missing in several answers in a row.
    const bool isServerDataMissing = step_ == Step::FetchServerData && !hasPlayerData;
    if (isServerDataMissing && !isSynchronized) {
        const int missingAnswers = isRefused ? 0 : countAnswerWithoutPlayerData(); // a refusal does not count
        if (missingAnswers < maxAnswersWithoutPlayerData)
            throw std::runtime_error("the response does not contain the data of this account");
    }
    return false;
}

int Connection::Command::countAnswerWithoutPlayerData() { return ++answersWithoutPlayerData; }

// Adds to `answer` the changes that were made on this device and that the server does not know yet. `parseResponse` can then
// write `answer` into the save without losing these changes. Also stores in the save whether the server now has the same data,
// and otherwise which data it has. Returns true if the server has sent the player's data.
bool Connection::Command::mergeWithSave(rt::Value answer) {
    rt::Value save = load();
    const bool isWholeSaveUploaded = correctExpectedServerData(answer, save);
    const bool hasPlayerData = containsPlayerData(answer);
    if (hasPlayerData) answersWithoutPlayerData = 0;

    const KnownServerData serverData = expectedServerData_.updatedWith(answer); // the server's data after the request
    const bool hasGuestProgress = addLocalChanges(answer, save, hasPlayerData); // from here on, `answer` is the merged data
    if (hasGuestProgress) KnownServerData::markAsChanged(save);

    if (isGuest()) {
        // If an earlier answer was lost, the game has missed the server's changes. Only an answer with the player's data contains
        // them.
        const bool wasEarlierAnswerLost = bool(storedServerData_);
        const bool hasAllServerChanges = hasPlayerData || (!wasEarlierAnswerLost && !answer["error"].exists());
        if (hasAllServerChanges) KnownServerData::removeFrom(save);
    } else {
        const KnownServerData mergedSave = KnownServerData(save, unreportedBoosterUses[network_]).updatedWith(answer);
        const bool hasServerSameData = !hasGuestProgress && serverData.matches(mergedSave.onlyVersion());
        if (hasPlayerData && (hasServerSameData || isWholeSaveUploaded))
            KnownServerData::markAsSynchronized(save);
        else if (!KnownServerData::isSynchronized(save) && serverData)
            serverData.writeTo(save); // the next command compares the save with this data to find the missing changes
    }
    SaveTransaction::write();
    return hasPlayerData;
}

// `expectedServerData_` is the data that the server should have had when it carried out the last request. The answer shows
// whether this was right, so this function corrects `expectedServerData_`. Also removes invalid data from `answer`. Returns true
// if the last request has uploaded the save, and the server now has everything that the save contains.
bool Connection::Command::correctExpectedServerData(rt::Value answer, const rt::Value& save) {
    if (TemporarySave::isTemporary(save)) {
        expectedServerData_ = TemporarySave::makePermanent(save, answer);
        // Do not pass the temporary save to `removeInvalidMembers`. For a new account, an empty list of levels in the answer is
        // correct. But the function would remove this list if the player has already won levels with the temporary save.
        SaveRecord::removeInvalidMembers(answer);
        return false;
    }
    const bool isValid = SaveRecord::removeInvalidMembers(answer, save);
    // The server does not say whether it has accepted an uploaded save. So compare the answer with the server's old data and with
    // the uploaded save. If the answer is more similar to the old data, the server has not accepted the upload.
    const KnownServerData &oldData = storedServerData_, &uploadedSave = expectedServerData_;
    const bool isUploadAccepted =
        step_ == Step::SendSave && containsPlayerData(answer) && !oldData.isCloserTo(answer, uploadedSave);
    expectedServerData_ = serverDataBeforeAnswer(answer, isUploadAccepted);
    const bool hasChangedSinceUpload = localChangeCount != localChangeCountAtRequest_;
    return isUploadAccepted && isValid && !hasChangedSinceUpload;
}

// Adds to `answer` what the player has won and spent on this device since the server's last known data. Returns true if the
// account has also received the guest's progress.
bool Connection::Command::addLocalChanges(rt::Value answer, const rt::Value& save, bool hasPlayerData) const {
    const int accountLevel = answer["user"]["level"].integer(); // the level without the progress that is added below
    KnownServerData known = expectedServerData_;
    // The save no longer contains the booster that is used with this command. The server has removed this booster too, so it must
    // not be subtracted again.
    if (step_ == Step::SendCommand) known = known.afterUsing(options_.boosterId);
    known.addLocalChangesTo(answer, save);
    // Add the guest's progress only to the account's current data, and only if the game uploads the merged save next. It does so
    // after a login and after the step `FetchServerData`.
    const bool isUploadNext = name == COMMAND_AUTH || step_ == Step::FetchServerData;
    const bool isAccountKnown = hasPlayerData && expectedServerData_;
    return isUploadNext && isAccountKnown && mergeGuestProgress(answer, accountLevel);
}

// Returns the player's data that the server had when it carried out the last request. The result contains several versions if the
// data is uncertain, and is empty if the data is unknown.
KnownServerData Connection::Command::serverDataBeforeAnswer(const rt::Value& answer, bool isUploadAccepted) const {
    if (isGuest()) {
        // If the answer contains less progress than expected, the server has applied the command to older data. The game does not
        // know this older data.
        const bool isServerOutdated = expectedServerData_.isAheadOf(answer, options_.price);
        return isServerOutdated ? KnownServerData() : expectedServerData_;
    }
    if (step_ == Step::SendSave && !isUploadAccepted) {
        const KnownServerData &oldData = storedServerData_, &uploadedSave = expectedServerData_;
        const bool isRefused = answer["error"].exists();
        if (isRefused) return oldData;
        return oldData.withVersionsOf(uploadedSave); // the answer does not prove that the server has ignored the upload
    }
    const rt::Value save = load();
    if (expectedServerData_ || KnownServerData::isSynchronized(save)) return expectedServerData_;
    // Saves from older versions of the game do not contain a copy of the account's data on the game server. So assume that the
    // server had the lowest possible amounts of gold, lives and boosters. Everything above these amounts counts as won on this
    // device, and is added to the account. So if the assumption is wrong, the player gets too much rather than too little.
    const KnownServerData sameAsSave(save), sameAsAnswer = sameAsSave.updatedWith(answer);
    return sameAsAnswer.withVersionsOf(sameAsSave).withLowestAmounts();
}

// -- the end of the command

// Must be called if the server has certainly not carried out the request. The server then still has the data that it had before
// the request.
void Connection::Command::markAsNotCarriedOut() {
    // In these two cases, `storeExpectedServerData` has added the result of the request to the save's member `known_to_server`.
    const bool mustRestoreSave = step_ == Step::SendSave || (step_ == Step::SendCommand && isGuest());
    if (mustRestoreSave) storedServerData_.writeTo(load(network_));
    step_ = Step::None; // tells `endWithCallback` and `onFailed` that the server has not carried out the request
}

void Connection::Command::onRefused() {
    const SaveTransaction together;
    markAsNotCarriedOut();
    Log::e("[Connection] the server answered with an error ::", name);
    rt::runGuarded("refused command", [this] { endWithCallback(options_.onRefused ? options_.onRefused : options_.onFailed); });
}

void Connection::Command::onFailed() {
    const SaveTransaction together;
    if (ServerLoader::getInstance().isRequestUnsent()) markAsNotCarriedOut();
    endWithCallback(options_.onFailed);
    // The server may have carried out the command. So mark the save as not synchronized: the next command then first asks for the
    // server's data. This is not needed after a login, because a login changes nothing on the server.
    const bool mayServerHaveChanged = step_ != Step::None && name != COMMAND_AUTH;
    if (mayServerHaveChanged && !isGuest()) checkSocNetLost(network_);
}

// Ends the command by calling `callback`, one of the command's callbacks. If the server's answer is missing, this callback may
// itself change the save in the same way as the server would have done.
//
// It is then uncertain whether the server has carried out the command. So the function stores two possible versions of the
// server's data in the save: without the command and with the command. The server's next answer shows which version is right.
void Connection::Command::endWithCallback(const std::function<void()>& callback) {
    const int localChangesBefore = localChangeCount;
    const rt::Value saveBefore = SaveRecord::selectMembers(load(network_), {"user", "user_boosters", "levels"}).copy();
    if (callback) callback();
    rt::Value save = load(network_);
    const KnownServerData dataWithoutCommand = KnownServerData::readFrom(save);
    const bool hasCallbackChangedSave = localChangeCount != localChangesBefore;
    const bool mayBeCarriedOut = step_ == Step::SendCommand; // false: the command was refused or not sent yet
    if (!hasCallbackChangedSave || !mayBeCarriedOut || !dataWithoutCommand) return;

    const bool wasEarlierAnswerLost = bool(storedServerData_);
    if (isGuest() && !wasEarlierAnswerLost)
        // The callback has made the same changes as the server. So the guest's save lacks nothing, and the next upload may
        // replace the server's copy of it. For this, the game does not need to know what this copy contains.
        KnownServerData::removeFrom(save);
    else
        dataWithoutCommand.withVersionsOf(serverDataAfterCommand(saveBefore, save)).writeTo(save);
    SaveTransaction::write();
}

// Returns the data that the server has if it has carried out the command. `saveBefore` and `saveNow` show what the command's
// callback has changed on this device. The server has then made the same changes, and has taken the command's price and booster.
KnownServerData Connection::Command::serverDataAfterCommand(const rt::Value& saveBefore, const rt::Value& saveNow) const {
    const bool hasCallbackTakenGold = saveNow["user"]["coins"].integer() < saveBefore["user"]["coins"].integer();
    const int remainingPrice = hasCallbackTakenGold ? 0 : options_.price; // do not subtract the price twice
    return expectedServerData_.afterPaying(remainingPrice, options_.boosterId).withSameChanges(saveBefore, saveNow);
}

} // namespace hollyfen
