#include "server/GuestCommand.h"

#include "server/SaveRecord.h"

#include <stdexcept>

namespace hollyfen {

// The save server carries out the command on its copy of the guest's save. The game must know this copy, because it later
// compares the server's answer with it.
rt::HttpRequest Connection::GuestCommand::createNextRequest(rt::Value save) {
    mayBeCarriedOut_ = true;
    dataAfterLostAnswer_ = KnownServerData::readFrom(save);
    // Usually, the game has just uploaded the save, so it knows the server's copy. But after a lost answer, it first sends "up"
    // to find out which of the possible versions the server has.
    const bool isAskingAfterLostAnswer = name_ == COMMAND_UP && dataAfterLostAnswer_;
    serverData_ = isAskingAfterLostAnswer ? dataAfterLostAnswer_ : guestSaveOnServer();
    if (!serverData_) throw std::runtime_error("it is unknown what the server's copy of this guest's save contains");

    // The command may change the server's copy, so the copy is unknown until the answer arrives. Also store this in the save,
    // because the game may be closed before the answer.
    guestSaveOnServer() = {};
    KnownServerData::eitherOf(dataAfterLostAnswer_, serverData_).writeTo(save);
    SaveTransaction::write();
    return createHttpRequest(name_, parameters_);
}

// The server has answered a guest's command. The answer contains all of the guest's data, or only what the command has changed.
void Connection::GuestCommand::applyAnswer(rt::Value answer) {
    const rt::Value save = load();
    SaveRecord::removeInvalidMembers(answer, save);
    const bool hasPlayerData = containsPlayerData(answer);
    if (hasPlayerData) answersWithoutPlayerData_ = 0; // counts answers in a row that lack this data
    mergeWithSave(answer);

    // The save now lacks none of the server's changes. But if an earlier answer was lost, this is true only if the server has
    // sent all of the guest's data.
    const bool wasEarlierAnswerLost = bool(dataAfterLostAnswer_);
    if (hasPlayerData || !wasEarlierAnswerLost) KnownServerData::removeFrom(save);
    endWithAnswer(answer);
}

// The caller next writes `answer` into the save. So that no progress is lost, this function first adds to `answer` what the guest
// has won and spent while the game was waiting for the answer.
void Connection::GuestCommand::mergeWithSave(rt::Value answer) {
    const rt::Value save = load();
    // If the answer contains less progress than expected, the server has applied the command to an older copy of the save. The
    // guest then keeps the data in the save.
    const bool wasServerCopyOutdated = serverData_.isAheadOf(answer, options_.price);
    if (wasServerCopyOutdated) {
        serverData_ = {}; // the game does not know what the older copy contains
        return KnownServerData::removePlayerData(answer);
    }
    // The command may use a booster. Both the game and the server have already removed it, so it is not a local change.
    serverData_.afterUsing(options_.boosterId).addLocalChangesTo(answer, save);
}

void Connection::GuestCommand::markAsNotCarriedOut() {
    // Remove the uncertain version of the server's data that `createNextRequest` has added to the save.
    if (mayBeCarriedOut_) dataAfterLostAnswer_.writeTo(load(network_));
    mayBeCarriedOut_ = false;
}

void Connection::GuestCommand::storeUncertainResult(const rt::Value& saveBefore, rt::Value save) const {
    const bool wasEarlierAnswerLost = bool(dataAfterLostAnswer_);
    if (wasEarlierAnswerLost) return Command::storeUncertainResult(saveBefore, save);
    // The game has made the same changes as the server. So the save lacks none of the server's changes, and the next upload may
    // replace the server's copy.
    KnownServerData::removeFrom(save);
}

} // namespace hollyfen
