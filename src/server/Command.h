#pragma once

#include "runtime/net/Http.h"
#include "server/Connection.h"
#include "server/KnownSave.h"
#include "social/PellSocApi.h"

#include <functional>
#include <string>

namespace hollyfen {

// A command on its way to the server. Its request is written only when its turn in the queue has come, so that it includes the
// results of earlier answers. A command of an account takes up to three requests, and each has its own answer:
//
//   Ask      "up" without a save. The player may have used another device since, and a save would overwrite that progress.
//   Bring    "up" with the save, which now combines the answer and what was played here. Skipped if the answer had everything.
//   Itself   The command. It is the only request if the server knows the whole save, and for a login.
//
// Two members of the save store what the server knows, so that it survives if the game is killed:
//
//   lostNetOnSoc   known_to_server   the server knows
//   false          absent            the whole save
//   true           one state         that state and the server's own later changes, but not what was played here since
//   true           several states    one of them: the server may have processed a command that the game answered itself
//   true           absent            an unknown state: an older version of the game did not store it
//
// A guest's command is always a single request, because `Upload` does Ask and Bring before it. A guest's save has no
// `lostNetOnSoc`. It has `known_to_server` only from the moment a command is sent until it is answered.
struct Connection::Command {
    explicit Command(std::string command, const rt::Value& parameters = {}, Outcome outcome = {});
    rt::HttpRequest write();
    // Handles an answer. Returns true if the command has ended; false: `write` must be called again for the next step.
    bool read(const std::string& body, int status);
    void fail(); // called if there is no usable answer
    // Counts an answer that does not report the player's state. Returns true if several answers in a row, to any commands, have
    // not reported it. The player's progress is then sent anyway: a server that never reports its state must still receive it.
    static bool staysSilent();
    bool mustEnd() const { return bool(outcome_.failed); }
    void sent() const { // called when the server has been reached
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
    // What the server knew when the last request was sent; empty: unknown.
    KnownSave known_;
    KnownSave keptBefore_; // the save's `known_to_server` before the last request
    int localAnswersBefore_ = 0;
};

} // namespace hollyfen
