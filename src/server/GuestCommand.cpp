#include "server/GuestCommand.h"

#include "server/SaveRecord.h"

#include <stdexcept>
#include <utility>

namespace hollyfen {

// The save server carries out the command on its copy of the guest's save. The game must know this copy, because it later
// compares the server's answer with it.
rt::HttpRequest Connection::GuestCommand::createNextRequest(rt::Value save) {
    mayBeCarriedOut_ = true;
    // The command may change the server's copy. So the game forgets this copy until the answer arrives.
    const KnownServerData uploadedSave = std::exchange(guestSaveOnServer(), {});
    dataAfterLostAnswer_ = KnownServerData::readFrom(save);
    // If an earlier answer was lost, the game sends the command "up" to find out what the server's copy contains now.
    const bool isAskingAfterLostAnswer = name_ == COMMAND_UP && dataAfterLostAnswer_;
    serverData_ = isAskingAfterLostAnswer ? dataAfterLostAnswer_ : uploadedSave;
    if (!serverData_) throw std::runtime_error("it is unknown what the server's copy of this guest's save contains");
    storePossibleServerData(save);
    return createHttpRequest(name_, parameters_);
}

// The game may be closed before the answer arrives. So stores in the save what the server's copy may contain.
void Connection::GuestCommand::storePossibleServerData(rt::Value save) const {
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
    mergeWithSave(answer);

    // If an earlier answer was lost, the save lacks the changes from this answer, until the server sends all of the guest's data.
    const bool wasEarlierAnswerLost = bool(dataAfterLostAnswer_);
    const bool hasAllServerChanges = hasPlayerData || !wasEarlierAnswerLost;
    if (hasAllServerChanges) KnownServerData::removeFrom(save); // the next upload may replace the server's copy
    endWithAnswer(answer);                                      // writes the answer into the save
}

// The game will write `answer` into the save. So that the guest loses nothing, this function first adds to `answer` what the
// guest has won and spent while the game was waiting for the answer.
void Connection::GuestCommand::mergeWithSave(rt::Value answer) {
    const rt::Value save = load();
    // If the answer contains a lower level, or less gold than is left after paying the command's price, the server has used an
    // older save of this guest. The guest then keeps the progress on this device.
    const bool hasServerUsedOlderSave = serverData_.isAheadOf(answer, options_.price);
    if (hasServerUsedOlderSave) {
        serverData_ = {}; // the game does not know the older save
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
