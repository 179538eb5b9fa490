#include "server/GuestCommand.h"

#include "server/SaveRecord.h"

#include <stdexcept>

namespace hollyfen {

rt::HttpRequest Connection::GuestCommand::createNextRequest(rt::Value save) {
    mayBeCarriedOut_ = true;
    dataAfterLostAnswer_ = KnownServerData::readFrom(save);
    serverData_ = findServerData();
    if (!serverData_) throw std::runtime_error("it is unknown what the server's copy of this guest's save contains");
    markServerDataAsUncertain(save);
    return createHttpRequest(name_, parameters_);
}

// The save server will carry out the command on its copy of the guest's save. Returns the data in this copy, because the game
// later compares the server's answer with it.
KnownServerData Connection::GuestCommand::findServerData() const {
    // After a lost answer, the server's copy may have changed. The game then sends the command "up" to find out what it contains.
    const bool isAskingAfterLostAnswer = name_ == COMMAND_UP && wasEarlierAnswerLost();
    return isAskingAfterLostAnswer ? dataAfterLostAnswer_ : guestSaveOnServer();
}

// The command may change the server's copy, so this copy is unknown until the answer arrives. The game may also be closed before
// the answer. So stores in the save what the server may have.
void Connection::GuestCommand::markServerDataAsUncertain(rt::Value save) const {
    guestSaveOnServer() = {};
    KnownServerData::eitherOf(dataAfterLostAnswer_, serverData_).writeTo(save);
    SaveTransaction::write();
}

// Updates the save with the server's answer to a guest's command. The answer contains all of the guest's data, or only what the
// command has changed.
void Connection::GuestCommand::applyAnswer(rt::Value answer) {
    const rt::Value save = load();
    SaveRecord::removeInvalidMembers(answer, save);
    const bool hasPlayerData = containsPlayerData(answer);
    if (hasPlayerData) answersWithoutPlayerData_ = 0; // counts answers in a row that lack this data
    addLocalChanges(answer);

    // If an earlier answer was lost, the save still lacks the changes from that answer. Only an answer with all of the guest's
    // data makes the save complete again.
    const bool isSaveComplete = hasPlayerData || !wasEarlierAnswerLost();
    if (isSaveComplete) markAsComplete(save);
    endWithAnswer(answer); // writes the answer into the save
}

// The game will write `answer` into the save. So that the guest loses nothing, this function first adds to `answer` what the
// guest has won and spent while the game was waiting for the answer.
void Connection::GuestCommand::addLocalChanges(rt::Value answer) {
    const rt::Value save = load();
    // The answer contains less progress than expected if the server has carried out the command on an older save of this guest.
    const bool hasServerLostProgress = serverData_.isAheadOf(answer, options_.price);
    if (hasServerLostProgress) {
        KnownServerData::removePlayerData(answer); // the guest keeps the progress on this device
        serverData_ = {};                          // the game does not know which data the server has now
        return;
    }
    // The command may use a booster. Both the game and the server have already removed it, so it is not a local change.
    const KnownServerData dataToCompare = serverData_.afterUsing(options_.boosterId);
    dataToCompare.addLocalChangesTo(answer, save);
}

void Connection::GuestCommand::markAsNotCarriedOut() {
    // Remove the uncertain version of the server's data that `markServerDataAsUncertain` has added to the save.
    if (mayBeCarriedOut_) dataAfterLostAnswer_.writeTo(load(network_));
    mayBeCarriedOut_ = false;
}

void Connection::GuestCommand::storeUncertainResult(const rt::Value& saveBefore, rt::Value save) const {
    if (wasEarlierAnswerLost()) return Command::storeUncertainResult(saveBefore, save);
    markAsComplete(save); // the game has made the same changes as the server
}

} // namespace hollyfen
