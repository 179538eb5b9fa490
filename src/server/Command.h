#pragma once

#include "runtime/net/Http.h"
#include "server/Connection.h"
#include "server/KnownSave.h"
#include "social/PellSocApi.h"

#include <functional>
#include <string>

namespace hollyfen {

// A command that was passed to `Connection::sendCommand`. Its request is written only when the command is the first one in the
// queue, so that the request contains the results of all earlier answers. If the player has an account, a command takes up to
// three steps. Each step is a request with its own answer:
//
//   Ask      The command "up" without the save. It asks the server for its data, because the player may have made progress on
//            another device. Sending the save would overwrite that progress.
//   Bring    The command "up" with the save, to which the server's data was added in the first step. This step is left out if the
//            server already has everything that the save contains.
//   Itself   The command itself. This is the only step if the command is a login, or if the server already knows the whole save.
//
// Two members of the save store what the server knows, so that this information is not lost if the game is killed:
//
//   lostNetOnSoc   known_to_server   the server knows
//   false          absent            the whole save
//   true           one state         this state, but not the changes that were made on this device since then
//   true           several states    one of these states; an answer was lost, so it is unknown which one
//   true           absent            unknown: this save was written by an older version of the game
//
// A guest's command has only the last step, because `Upload` has done the other two before. A guest's save has no `lostNetOnSoc`.
// It has `known_to_server` only while a command is waiting for its answer, or if the answer was lost.
struct Connection::Command {
    explicit Command(std::string command, const rt::Value& parameters = {}, Outcome outcome = {});
    rt::HttpRequest write();
    // Handles the answer to a step. Returns true if the command has ended. Otherwise `write` must be called for the next step.
    bool read(const std::string& body, int status);
    void fail(); // must be called if there is no usable answer
    // Must be called for each answer that does not contain the player's data. Returns true if several answers in a row, to any
    // commands, did not contain this data. In this case, the game sends the player's progress without knowing the server's data,
    // because the progress would otherwise never be sent.
    static bool staysSilent();
    bool mustEnd() const { return bool(outcome_.failed); }
    void sent() const { // must be called as soon as the game is connected to the server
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
    // The states that were stored in the save as `known_to_server` before the last request.
    KnownSave keptBefore_;
    // The value of `localAnswers` when the last request was sent.
    int localAnswersBefore_ = 0;
};

} // namespace hollyfen
