#pragma once

#include "runtime/net/Http.h"
#include "server/Connection.h"
#include "server/KnownSave.h"
#include "social/PellSocApi.h"

#include <functional>
#include <string>

namespace hollyfen {

// A command that was passed to `Connection::sendCommand`. Its request is written only when all earlier commands in the queue have
// ended, because their answers can change the save.
//
// If the player has an account, a command takes up to three steps. Each step is a request with its own answer:
//
//   Ask      Sends the command "up" without the save. The server answers with the player's data, and the game merges this data
//            with the save. Without this step, the save could overwrite progress that the player has made on another device.
//   Bring    Sends the command "up" with the save. This step is left out if the server already knows the whole save.
//   Itself   Sends the command itself. This is the only step of a login. It is also the only step of any other command if the
//            server knows the whole save from the beginning.
//
// Two members of the save describe what the server knows. They are stored so that this information is not lost if the game is
// killed:
//
//   lostNetOnSoc      True if the save possibly contains changes that the server does not know.
//   known_to_server   The player's data that the server had last. After a lost answer, this member contains several possible
//                     states of the server's data. The member is missing if `lostNetOnSoc` is false, or if an older version of
//                     the game has written the save.
//
// A guest's command has only the last step, because the class `Upload` has already sent the guest's save. A guest's save has no
// member `lostNetOnSoc`. It has the member `known_to_server` only while a command is waiting for its answer, or if the answer was
// lost.
struct Connection::Command {
    explicit Command(std::string command, const rt::Value& parameters = {}, Outcome outcome = {});
    rt::HttpRequest write();
    // Handles the answer to a step. Returns true if the command has ended. Otherwise `write` must be called for the next step.
    bool read(const std::string& body, int status);
    void fail(); // must be called if there is no usable answer
    // Must be called for each answer that does not contain the player's data. Returns true from the third such answer in a row.
    // The game then uploads the player's progress without knowing the server's data, because the progress would otherwise never
    // be uploaded.
    static bool staysSilent();
    bool mustEnd() const { return bool(outcome_.failed); }
    // Must be called as soon as the connection for the request is open, because the server may receive the request from then on.
    void sent() const {
        if (step_ == Step::Itself && outcome_.sent) outcome_.sent();
    }

    const std::string name;

private:
    enum class Step { None, Ask, Bring, Itself };

    bool isGuest() const { return network_ == PellSocApi::NO; }
    void checkAccount() const;
    Step nextStep(bool isUnheard) const;
    KnownSave knownToServer(const rt::Value& save) const;
    bool take(rt::Value news);
    KnownSave knownBefore(const rt::Value& news, bool hasTaken) const;
    void dropDoubt();
    void refuse();
    void end(const std::function<void()>& call);

    const rt::Value parameters_;
    const Outcome outcome_;
    const std::string network_;
    Step step_ = Step::None;
    // What the server knew about the save when the last request was sent. Empty: unknown.
    KnownSave known_;
    // The content of the save's member `known_to_server` before the last request was written.
    KnownSave keptBefore_;
    // Number of changes that were made without the server (`localAnswers`) before the last request was sent.
    int localAnswersBefore_ = 0;
};

} // namespace hollyfen
