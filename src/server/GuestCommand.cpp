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

// The save server has answered a guest's command, for example a purchase. Writes the answer into the save on this device.
void Connection::GuestCommand::applyAnswer(rt::Value answer) {
    const rt::Value save = load();
    SaveRecord::removeInvalidMembers(answer, save);     // also removes empty lists that would delete data in the save
    const bool hasAllData = containsPlayerData(answer); // false: the answer contains only what the command has changed
    if (hasAllData) answersWithoutPlayerData_ = 0;      // the game counts how many answers in a row lack this data
    addLocalChanges(answer);

    // If an earlier answer was lost, the server may know changes that the save lacks. Only an answer with all data brings them.
    const bool isSaveComplete = hasAllData || !wasEarlierAnswerLost();
    if (isSaveComplete) allowUpload(save); // an upload replaces the data on the server, so it would delete missing changes
    endWithAnswer(answer);                 // writes the answer into the save
}

// The server's answer will replace the guest's data on this device. But the guest may have won or spent something while the game
// was waiting for the answer. So adds these changes to `answer`.
void Connection::GuestCommand::addLocalChanges(rt::Value answer) {
    const rt::Value save = load();
    // The server's data should have lost nothing but the price of the command. If more gold or a level is missing, the server has
    // used outdated data. The guest then keeps the progress on this device.
    const bool hasServerLostProgress = serverData_.hasMoreProgressThan(answer, options_.price);
    if (hasServerLostProgress) {
        KnownServerData::removePlayerData(answer);
        serverData_ = {}; // the game does not know which data the server has now
        return;
    }
    // If the guest has used a booster, this command reports it, and the booster is already missing in the answer. So the booster
    // must not be taken from the answer again.
    const KnownServerData dataWithoutUsedBooster = serverData_.afterUsing(options_.boosterId);
    dataWithoutUsedBooster.addLocalChangesTo(answer, save);
}

void Connection::GuestCommand::markAsNotCarriedOut() {
    // Remove the uncertain version of the server's data that `markServerDataAsUncertain` has added to the save.
    if (mayBeCarriedOut_) dataAfterLostAnswer_.writeTo(load(network_));
    mayBeCarriedOut_ = false;
}

void Connection::GuestCommand::storeUncertainResult(const rt::Value& saveBefore, rt::Value save) const {
    if (wasEarlierAnswerLost()) return Command::storeUncertainResult(saveBefore, save);
    allowUpload(save); // the game has made the same changes as the server
}

} // namespace hollyfen
