#pragma once

#include "server/Command.h"

namespace hollyfen {

// A command of a guest, who plays without a login. The save server keeps a copy of the guest's save, and carries out the command
// on this copy. `Connection::sendCommand` has already updated this copy, so a guest's command consists of a single request.
//
// If the answer is lost, the game does not know whether the command has changed the server's copy. The guest's save then contains
// the member `known_to_server`, see `PlayerDataOnServer`. Before the next upload, the game sends the command "up" to get the
// server's copy, so that the upload does not delete the server's changes.
struct Connection::GuestCommand final : Command {
    using Command::Command;

private:
    rt::HttpRequest createNextRequest(rt::Value save) override;
    void applyAnswer(rt::Value answer) override;
    PlayerDataOnServer lastKnownServerData() const;
    void storeServerDataGuesses(rt::Value save) const;
    void allowNextUploadIfSafe(const rt::Value& answer, rt::Value save) const;
    void addChangesSinceRequest(rt::Value& answer);
    void keepOwnData(rt::Value answer);
    bool wasEarlierAnswerLost() const { return bool(serverDataFromSave_); }
    // Must be called if `save` contains everything that the server has changed. The next upload may then replace the server's
    // copy.
    static void markAsSafeToUpload(rt::Value& save) { PlayerDataOnServer::removeServerDataFrom(save); }

    bool mayHaveBeenExecuted() const override { return mayHaveBeenExecuted_; }
    void onRequestNotExecuted() override;
    void storePossibleServerData(const rt::Value& saveBefore, rt::Value save) const override;

    bool mayHaveBeenExecuted_ = false;
    // The versions of the guest's data that the server may have because the answer to an earlier command was lost. Empty: no
    // answer was lost.
    PlayerDataOnServer serverDataFromSave_;
};

} // namespace hollyfen
