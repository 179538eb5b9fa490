#include "server/GuestCommand.h"

#include "server/PlayerSave.h"

#include <stdexcept>

namespace hollyfen {

rt::HttpRequest Connection::GuestCommand::createNextRequest(rt::Value save) {
    mayHaveBeenExecuted_ = true;
    serverDataFromSave_ = PlayerDataOnServer::readFrom(save);
    serverData_ = lastKnownServerData();
    if (!serverData_) throw std::runtime_error("it is unknown what the server's copy of this guest's save contains");
    storeServerDataGuesses(save);
    return createHttpRequest(name_, parameters_);
}

// The save server will carry out the command on its copy of the guest's save. Returns the data in this copy, because the game
// later compares the server's answer with it.
PlayerDataOnServer Connection::GuestCommand::lastKnownServerData() const {
    // After a lost answer, the server's copy may have changed. The game then sends the command "up" to find out what it contains.
    const bool isAskingAfterLostAnswer = name_ == COMMAND_UP && wasEarlierAnswerLost();
    return isAskingAfterLostAnswer ? serverDataFromSave_ : guestSaveOnServer();
}

// The command may change the server's copy, so this copy is unknown until the answer arrives. The game may also be closed before
// the answer. So stores in the save what the server may have.
void Connection::GuestCommand::storeServerDataGuesses(rt::Value save) const {
    guestSaveOnServer() = {};
    PlayerDataOnServer::combineGuesses(serverDataFromSave_, serverData_).writeTo(save);
    SaveTransaction::write();
}

// Called when the save server has answered a command of a guest, for example a purchase. A guest is a player without a login. The
// server has carried out the command on its own copy of the guest's save, and `answer` contains the result. Writes this result
// into the save on this device.
void Connection::GuestCommand::applyAnswer(rt::Value answer) {
    const rt::Value save = load();
    PlayerSave::removeInvalidMembers(answer, save);
    allowNextUploadIfSafe(answer, save);
    addChangesSinceRequest(answer); // for example, the guest may have won gold while the game was waiting for the answer
    endCommandWithAnswer(answer);   // writes the answer into the save
}

// An upload deletes all changes that only the server has. So this function allows the next upload in two cases: the answer
// contains all data of the guest, or no earlier answer was lost.
void Connection::GuestCommand::allowNextUploadIfSafe(const rt::Value& answer, rt::Value save) const {
    const bool hasAllData = containsPlayerData(answer); // false if the answer contains only what the command has changed
    if (hasAllData) resetAnswersWithoutPlayerData();
    if (hasAllData || !wasEarlierAnswerLost()) markAsSafeToUpload(save);
}

// The server's answer will replace the guest's data on this device. But the guest may have won or spent something while the game
// was waiting for the answer. So adds these changes to `answer`.
void Connection::GuestCommand::addChangesSinceRequest(rt::Value& answer) {
    const rt::Value save = load();
    const bool hasServerLostProgress = serverData_.hasMoreProgressThan(answer, options_.goldServerMayTake);
    if (hasServerLostProgress) return keepOwnData(answer);
    // A booster that the guest has used for this command is already missing in `answer`, so it must not be removed again.
    const PlayerDataOnServer dataToCompare = serverData_.afterUsing(usedBooster_);
    dataToCompare.addLocalChangesTo(answer, save);
}

// The server has used outdated data of this guest. So the answer must not replace the data on this device.
void Connection::GuestCommand::keepOwnData(rt::Value answer) {
    PlayerDataOnServer::removePlayerData(answer);
    serverData_ = {}; // the game does not know which data the server has now
}

void Connection::GuestCommand::onRequestNotExecuted() {
    // Remove the uncertain version of the server's data that `storeServerDataGuesses` has added to the save.
    if (mayHaveBeenExecuted_) {
        rt::Value save = load(socialNetwork_);
        serverDataFromSave_.writeTo(save);
    }
    mayHaveBeenExecuted_ = false;
}

void Connection::GuestCommand::storePossibleServerData(const rt::Value& saveBefore, rt::Value save) const {
    if (wasEarlierAnswerLost()) return Command::storePossibleServerData(saveBefore, save);
    markAsSafeToUpload(save); // the game has made the same changes as the server
}

} // namespace hollyfen
