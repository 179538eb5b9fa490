#pragma once

#include "runtime/net/Http.h"
#include "server/Connection.h"
#include "server/KnownSave.h"

#include <functional>
#include <string>

namespace hollyfen {

// One command on its way. It is written when its turn comes, with what the answers before it have brought. Where the server has
// still to hear of something it takes three requests, each with an answer of its own; where only an answer was lost, two:
//
//   Ask      "up" without a save: the player may have been on another device since, and a save takes the place of everything
//   Bring    "up" with the save, in which the answer and what was played here are one
//   Itself   the command; all others need no more
//
// Two things are kept for the answer: `known_`, what the server had when the request left, from which `KnownSave` tells what is
// newer, and in the save each state that it may have (`KnownSave::keepIn`), should no answer come.
struct Connection::Command {
    explicit Command(std::string command, const rt::Value& parameters = {}, Outcome outcome = {});
    rt::HttpRequest write();
    bool read(const std::string& body, int status); // true: it has ended; else it is written anew, for the next step
    void fail();                                    // there is no answer, or none that can be used
    // Counts a question whose answer does not tell of the player. False after some in a row: a server that never tells must not
    // keep his progress from it.
    static bool asksAgain();
    bool mustEnd() const { return bool(outcome_.failed); }
    void sent() const { // a connection stands
        if (step_ == Step::Itself && outcome_.sent) outcome_.sent();
    }

    const std::string name;

private:
    enum class Step { None, Ask, Bring, Itself };

    void checkAccount() const;
    Step nextStep(bool isUnheard) const;
    KnownSave knownToServer(const rt::Value& save) const;
    bool take(rt::Value news);
    void leaveNoDoubt() const;
    void refuse();
    void end(const std::function<void()>& call);

    const rt::Value parameters_;
    const Outcome outcome_;
    const std::string network_;
    Step step_ = Step::None;
    KnownSave known_;      // by the server, when the last request left; empty: nobody knows
    KnownSave keptBefore_; // in the save, until then
    int localAnswersBefore_ = 0;
};

} // namespace hollyfen
