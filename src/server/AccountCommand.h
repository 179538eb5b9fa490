#pragma once

#include "server/Command.h"
#include "server/ServerLoader.h"

namespace hollyfen {

// A command of a player who has logged in. The game server keeps the account's data, and carries out the command on this data.
//
// The save on this device may contain changes that the server does not know, and another device may have changed the account. So
// the game may first have to merge the save with the server's data. A command therefore consists of up to three requests:
//
//   FetchServerData   Sends the command "up" without the save, and merges the data in the answer with the save. Needed if
//                     the save is not synchronized, or if the account may still get a guest's progress.
//   UploadSave        Sends the command "up" with the merged save. Needed if the server does not know all changes in it.
//   SendCommand       Sends the player's command. Not needed for the command "up" if another request has already sent it.
//                     A login consists only of this request.
//
// `PlayerDataOnServer` lists the states of a save, such as "synchronized". They change with each request:
//
//   state          when
//   uncertain      while `UploadSave` waits for its answer: the server has the old or the new data
//   synchronized   after an answer with the player's data; or "changed", if the save contains more than this data
//   as before      if the server has refused the request, or has certainly not received it
//   uncertain      if the answer was lost, and the game itself has changed the save in the same way as the server would
struct Connection::AccountCommand final : Command {
    using Command::Command;
    void onFailed() override;

private:
    enum class Request { None, FetchServerData, UploadSave, SendCommand };

    bool isLogin() const { return name_ == COMMAND_AUTH; }
    rt::HttpRequest createNextRequest(rt::Value save) override;
    bool mustFetchServerData(const rt::Value& save) const;
    bool mustUploadSave(const rt::Value& save) const;
    rt::HttpRequest createUpload(rt::Value& save);
    void storeServerDataGuesses(rt::Value& save) const;
    // Returns the player's data that the server has now, as far as the game knows.
    PlayerDataOnServer lastKnownServerData(const rt::Value& save) const;

    void applyAnswer(rt::Value answer) override;
    void onFirstLogin(rt::Value answer, rt::Value save);
    void addProgressOfThisDevice(rt::Value answer, const rt::Value& save);
    bool needsAnotherRequest(const rt::Value& answer, const rt::Value& save) const;
    void sendNextRequest(const rt::Value& answer, const rt::Value& save);
    static void throwUnlessAccountIsEmpty(const rt::Value& answer);
    void mergeAfterUpload(rt::Value answer, bool isPlayerDataIntact) const;
    bool hasServerStoredUpload(const rt::Value& answer) const;
    PlayerDataOnServer serverDataAfterUpload(const rt::Value& answer, bool isUploadStored) const;

    bool mayHaveBeenExecuted() const override { return lastRequest_ == Request::SendCommand; }
    void onRequestNotExecuted() override;

    // Returns the data that the server has after an upload of `save`. It still contains the boosters whose use was not reported
    // yet.
    PlayerDataOnServer asServerData(const rt::Value& save) const;
    static PlayerDataOnServer guessPreviousServerData(const rt::Value& answer, const rt::Value& save);
    void addChangesSinceLastAnswer(rt::Value& answer);
    void mergeSaveInto(rt::Value answer, rt::Value save, const PlayerDataOnServer& serverDataBefore) const;
    void addLocalChanges(rt::Value answer, const rt::Value& save, const PlayerDataOnServer& serverDataBefore) const;
    void addGuestProgress(rt::Value answer, rt::Value save, int accountLevel) const;
    void storeServerData(const PlayerDataOnServer& serverData, const rt::Value& answer) const;
    bool isServerUpToDate(const PlayerDataOnServer& serverData, const rt::Value& answer, const rt::Value& save) const;

    Request lastRequest_ = Request::None; // None: no request was created, or the server has certainly not carried it out
    PlayerDataOnServer uploadedSave_;     // the save that the request `UploadSave` has sent
    int localChangeCountAtUpload_ = 0;    // the value of `localChangeCount` when `UploadSave` was created
};

} // namespace hollyfen
