#pragma once

#include "runtime/net/Http.h"
#include "server/Connection.h"
#include "server/PlayerDataOnServer.h"

#include <functional>
#include <memory>
#include <string>

namespace hollyfen {

// A command that was passed to `Connection::sendCommand`. Its request is created only when all earlier commands have ended,
// because their answers can change the save.
//
// The commands of guests and of players with an account follow different rules, see `GuestCommand` and `AccountCommand`. This
// base class does what is the same for both: it checks the save, reads the answer, and calls the command's callbacks at the end.
struct Connection::Command {
    static std::shared_ptr<Command> create(const std::string& name, const rt::Value& parameters, CommandOptions options);
    static void enqueue(const std::shared_ptr<Command>& command); // sends the command after all earlier requests
    explicit Command(std::string name, const rt::Value& parameters = {}, CommandOptions options = {});
    virtual ~Command() = default;

    rt::HttpRequest buildRequest(); // throws an exception if the command must not be sent
    // Calls `ServerLoader::sendFollowUpRequest` if the command needs another request. Throws an exception if the answer is not
    // usable; `onFailed` must then be called.
    void handleAnswer(const std::string& body, int status);
    virtual void onFailed(); // must be called if there is no usable answer
    // Must be called as soon as the connection for the request is open, because the server may receive the request from then on.
    void onSent() const {
        if (mayHaveBeenExecuted() && options_.onSent) options_.onSent();
    }

    // Must be called if the game has asked for the player's data before an upload, but the server's answer does not contain this
    // data. Throws an exception with the text `reason`, because the upload could delete progress that only the server has. After
    // three such answers in a row, does nothing: the server then seems to have no data of this player.
    static void throwIfServerMayHavePlayerData(const char* reason);

protected:
    virtual rt::HttpRequest createNextRequest(rt::Value save) = 0; // `save` is the player's save itself, not a copy
    virtual void applyAnswer(rt::Value answer) = 0;                // may change `answer`, which can contain an error message
    // Returns false if the server has certainly not carried out the player's command, for example because it was not sent yet.
    virtual bool mayHaveBeenExecuted() const = 0;
    // Must be called if the server has certainly not carried out the last request.
    virtual void onRequestNotExecuted() = 0;
    // Must be called if the game has carried out the command itself, because the answer is missing. `saveBefore` is a copy of the
    // player's data before this change.
    virtual void storePossibleServerData(const rt::Value& saveBefore, rt::Value save) const;

    // Returns an HTTP request to the game server. If `saveToUpload` exists, the request also uploads this save.
    rt::HttpRequest createHttpRequest(const std::string& requestName, const rt::Value& parameters = {},
                                      const rt::Value& saveToUpload = {}) const;
    static bool containsPlayerData(const rt::Value& answer);
    static void resetAnswersWithoutPlayerData() { answersWithoutPlayerData_ = 0; }
    void endCommandWithAnswer(const rt::Value& answer);

    const std::string name_;
    const rt::Value parameters_;
    CommandOptions options_;
    // Id of the booster whose use the command reports; 0: none. The save must no longer contain the booster. When the server's
    // answer arrives, the game does not remove another one.
    const int usedBooster_;
    const std::string socialNetwork_; // the player's social network when the command was created; "no" for a guest
    // The player's data that the server had when it received the last request. Empty: this data is unknown.
    PlayerDataOnServer serverData_;
    static inline int answersWithoutPlayerData_ = 0; // number of answers in a row without the player's data

private:
    void throwIfAccountChanged() const;
    void throwIfSaveMustNotBeSent(const rt::Value& save) const;
    bool hasServerRefusedCommand(const std::string& answer) const;
    PlayerDataOnServer predictServerData(const rt::Value& saveBefore, const rt::Value& save) const;
    void onRefused();
    void endCommandWithCallback(const std::function<void()>& callback);
};

} // namespace hollyfen
