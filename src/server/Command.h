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
// Before it sends a command, the game may have to merge the save on this device with the account's data on the game server. So a
// command takes up to three requests, see `Step`.
//
// Two members of the save describe what the server knows:
//
//   lostNetOnSoc      True if the save possibly contains changes that the server does not know. Guests do not use this member.
//   known_to_server   The player's data that the server has, as far as the game knows. See `KnownSave::readFrom`.
struct Connection::Command {
    explicit Command(std::string command, const rt::Value& parameters = {}, CommandOptions outcome = {});
    rt::HttpRequest buildRequest();
    // Handles the answer to a request. Returns true if the command has ended. Otherwise `buildRequest` must be called for the
    // next request.
    bool handleAnswer(const std::string& body, int status);
    void onFailed(); // must be called if there is no usable answer
    // Must be called if the game has asked for the player's data, but the server's answer does not contain this data. Returns
    // true if this has happened at least three times in a row. The game must then stop asking, and upload the save.
    static bool shouldGiveUpAfterMissingPlayerData();
    bool hasFailureHandler() const { return bool(options_.onFailed); }
    // Must be called as soon as the connection for the request is open, because the server may receive the request from then on.
    void onSent() const {
        if (step_ == Step::SendCommand && options_.onSent) options_.onSent();
    }

    const std::string name;

private:
    // A command takes up to three requests, in this order. `FetchServerData` and `SendSave` are sent only if the player's data on
    // the server may differ from the data on this device. The login command and all commands of a guest consist only of the step
    // `SendCommand`.
    enum class Step {
        None,
        FetchServerData, // sends the command "up" without the save; the game merges the data in the answer with the save
        SendSave,        // sends the command "up" to upload the merged save
        SendCommand      // sends the command that was passed to `sendCommand`
    };

    bool isGuest() const { return network_ == PellSocApi::NO; }
    void throwIfAccountChanged() const;
    Step nextStep(bool isUnheard) const;
    KnownServerData findExpectedServerData(const rt::Value& save) const;
    bool mergeLocalChangesInto(rt::Value news);
    KnownServerData serverDataBeforeCommand(const rt::Value& news, bool hasTaken) const;
    void restoreStoredServerData();
    void onRefused();
    void endWithCallback(const std::function<void()>& call);

    const rt::Value parameters_;
    const CommandOptions options_;
    const std::string network_;
    Step step_ = Step::None;
    // The player's data that the game expects the server to have before the server carries out the command. If the last request
    // uploads the save, this data is the uploaded save. Empty: the server's data is unknown.
    KnownServerData expectedServerData_;
    // The copy of the server's data that the save contained (as `known_to_server`) just before the last request was created.
    KnownServerData storedServerData_;
    // The value of `localChangeCount` when the last request was created. If `localChangeCount` has increased since then, the game
    // has changed a save without asking the server.
    int localChangeCountAtRequest_ = 0;
};

} // namespace hollyfen
