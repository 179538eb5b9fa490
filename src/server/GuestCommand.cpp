#include "server/GuestCommand.h"

#include "server/SaveRecord.h"

#include <stdexcept>
#include <utility>

namespace hollyfen {

// Creates the request for a guest's command. While the command waits for its answer, the save contains the data that the server
// may have. The game then still knows this data if it is closed before the answer arrives.
rt::HttpRequest Connection::GuestCommand::createNextRequest(rt::Value save) {
    mayBeCarriedOut_ = true;
    dataAfterLostAnswer_ = KnownServerData::readFrom(save); // not empty if an earlier command never got its answer
    serverData_ = takeServerData();
    if (!serverData_) throw std::runtime_error("it is unknown what the server's copy of this guest's save contains");
    KnownServerData::eitherOf(dataAfterLostAnswer_, serverData_).writeTo(save);
    SaveTransaction::write();
    return createHttpRequest(name_, parameters_);
}

// The save server carries out the command on its copy of the guest's save. Returns the data in this copy, because the game later
// compares the server's answer with it.
KnownServerData Connection::GuestCommand::takeServerData() const {
    // The command may change the server's copy, so `guestSaveOnServer` is empty until the next upload.
    const KnownServerData uploadedSave = std::exchange(guestSaveOnServer(), {});
    // If an earlier answer was lost, the game sends the command "up" to find out what the server's copy contains.
    const bool isAskingAfterLostAnswer = name_ == COMMAND_UP && dataAfterLostAnswer_;
    return isAskingAfterLostAnswer ? dataAfterLostAnswer_ : uploadedSave;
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
    if (isBasedOnOlderSave(answer)) {
        serverData_ = {}; // unknown, because the game does not know the older save
        return KnownServerData::removePlayerData(answer);
    }
    // The command may use a booster. Both the game and the server have already removed it, so it is not a local change.
    serverData_.afterUsing(options_.boosterId).addLocalChangesTo(answer, save);
}

// Returns true if the answer contains a lower level than expected, or less gold than is left after paying the command's price.
// The server has then carried out the command on an older save of this guest.
bool Connection::GuestCommand::isBasedOnOlderSave(const rt::Value& answer) const {
    return serverData_.isAheadOf(answer, options_.price);
}

void Connection::GuestCommand::markAsNotCarriedOut() {
    // Remove the uncertain version of the server's data that `createNextRequest` has added to the save.
    if (mayBeCarriedOut_) dataAfterLostAnswer_.writeTo(load(network_));
    mayBeCarriedOut_ = false;
}

void Connection::GuestCommand::storeUncertainResult(const rt::Value& saveBefore, rt::Value save) const {
    if (wasEarlierAnswerLost()) return Command::storeUncertainResult(saveBefore, save);
    markAsComplete(save); // the game has made the same changes as the server
}

} // namespace hollyfen
