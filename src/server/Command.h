#pragma once

#include "runtime/net/Http.h"
#include "server/Connection.h"
#include "server/KnownSave.h"
#include "social/PellSocApi.h"

#include <functional>
#include <string>

namespace hollyfen {

// One command on its way. It is written when its turn comes, with what the answers before it have brought. An account's takes up
// to three requests, each with an answer of its own:
//
//   Ask      "up" without a save: the player may have been on another device since, and a save takes the place of everything
//   Bring    "up" with the save, in which the answer and what was played here are one; left out where the answer told all of it
//   Itself   the command; there is no other where the server knows the whole save, nor for a login
//
// Two members of the save say what the server knows, also after a kill:
//
//   lostNetOnSoc   known_to_server
//   false          absent            the whole save
//   true           one state         that one, and what it has given since; what was done here is still to be told
//   true           several           one of them: it may have counted what the game has counted itself
//   true           absent            nobody knows: an older version of the game has kept nothing
//
// A guest's command is always one request, for `Upload` asks and brings before it. He has no flag, and a state only from when his
// command leaves until it is answered.
struct Connection::Command {
    explicit Command(std::string command, const rt::Value& parameters = {}, Outcome outcome = {});
    rt::HttpRequest write();
    bool read(const std::string& body, int status); // true: it has ended; else it is written anew, for the next step
    void fail();                                    // there is no answer, or none that can be used
    // Counts a question without a word of the player. True after some in a row, by whomever they were asked: a server that never
    // tells must not keep his progress from it.
    static bool staysSilent();
    bool mustEnd() const { return bool(outcome_.failed); }
    void sent() const { // a connection stands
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
    KnownSave known_;      // to the server, when the last request left; empty: nobody knows
    KnownSave keptBefore_; // what the save had kept, until then
    int localAnswersBefore_ = 0;
};

} // namespace hollyfen
