#pragma once

#include "runtime/net/Http.h"
#include "server/Connection.h"
#include "server/KnownServerData.h"
#include "social/PellSocApi.h"

#include <functional>
#include <string>

namespace hollyfen {

// A command that was passed to `Connection::sendCommand`. Its request is created only when all earlier commands have ended,
// because their answers can change the save.
//
// The game may first have to merge the save on this device with the account's data on the game server. So a command of an account
// has up to three steps. Each step sends one request:
//
//   FetchServerData   Sends the command "up" without the save, and merges the data in the answer with the save. Needed if
//                     the save is not synchronized, or if the account may still get a guest's progress.
//   SendSave          Sends the command "up" with the merged save. Needed if the server does not know all changes in it.
//   SendCommand       Sends the command itself. Not needed for the command "up" if the other steps have already sent it.
//
// The login command and all commands of a guest consist only of the step `SendCommand`.
//
// `KnownServerData` lists the states of a save. They change with each request:
//
//   state          when
//   uncertain      while `SendSave` or a guest's command waits for its answer: the server has the old or the new data
//   synchronized   after an answer with the player's data; or "changed", if the save contains more than this data
//   as before      if the server has refused the request, or has certainly not received it
//   uncertain      if the answer was lost, and the game itself has changed the save in the same way as the server would
struct Connection::Command {
    explicit Command(std::string command, const rt::Value& parameters = {}, CommandOptions outcome = {});
    rt::HttpRequest buildRequest(); // creates the request for the next step
    // Handles the answer to a request. Returns true if the command has ended. Otherwise `buildRequest` must be called for the
    // next step. Throws an exception if the answer is not usable; `onFailed` must then be called.
    bool handleAnswer(const std::string& body, int status);
    void onFailed(); // must be called if there is no usable answer
    // Must be called if the game has asked for the player's data, but the server's answer does not contain this data. Returns how
    // often this has happened in a row. After `maxAnswersWithoutPlayerData` such answers, the game must stop asking and upload
    // the save.
    static int countAnswerWithoutPlayerData();
    static constexpr int maxAnswersWithoutPlayerData = 3;
    bool hasFailureHandler() const { return bool(options_.onFailed); }
    // Must be called as soon as the connection for the request is open, because the server may receive the request from then on.
    void onSent() const {
        if (step_ == Step::SendCommand && options_.onSent) options_.onSent();
    }

    const std::string name;

private:
    enum class Step { None, FetchServerData, SendSave, SendCommand };

    bool isGuest() const { return network_ == PellSocApi::NO; }
    std::string requestName() const { return step_ == Step::SendCommand ? name : COMMAND_UP; }
    void throwIfAccountChanged() const;
    void throwIfSaveMustNotBeSent(const rt::Value& save) const;
    Step nextStep(bool isSynchronized) const;
    void storeExpectedServerData(rt::Value save);
    KnownServerData findExpectedServerData(const rt::Value& save) const;
    bool finishStep(const rt::Value& answer);
    bool mergeWithSave(rt::Value answer);
    bool correctExpectedServerData(rt::Value answer, const rt::Value& save);
    bool addLocalChanges(rt::Value answer, const rt::Value& save, bool hasPlayerData) const;
    KnownServerData serverDataBeforeAnswer(const rt::Value& answer, bool isUploadAccepted) const;
    void markAsNotCarriedOut();
    void onRefused();
    void endWithCallback(const std::function<void()>& callback);
    KnownServerData serverDataAfterCommand(const rt::Value& saveBefore, const rt::Value& saveNow) const;

    const rt::Value parameters_;
    const CommandOptions options_;
    const std::string network_;
    Step step_ = Step::None; // the step of the last request; None: no request was created, or the server has not carried it out
    // The player's data that the server should have when it carries out the last request. If this request uploads the save, this
    // data is the uploaded save. Empty: the server's data is unknown.
    KnownServerData expectedServerData_;
    // The copy of the server's data that the save contained (as `known_to_server`) just before the last request was created.
    KnownServerData storedServerData_;
    // The value of `localChangeCount` when the last request was created. If `localChangeCount` has increased since then, the game
    // has changed a save without asking the server.
    int localChangeCountAtRequest_ = 0;
};

} // namespace hollyfen
