#pragma once

#include "runtime/net/Http.h"
#include "server/Connection.h"
#include "server/KnownSave.h"

#include <functional>
#include <string>

namespace hollyfen {

// One command on its way. It is written when its turn comes, with what the answers before it have brought. What was played
// without the server goes before it, and first of all the question what the server has: a save takes the place of everything
// there, and the player may have been on another device since.
struct Connection::Command {
    explicit Command(std::string command, const rt::Value& parameters = {}, Outcome outcome = {});
    rt::HttpRequest write();
    bool read(const std::string& body, int status); // true: it has ended; else it is written anew, for the next step
    void fail();                                    // there is no answer, or none that can be used
    bool mustEnd() const { return bool(outcome_.failed); }
    void sent() const { // a connection stands
        if (step_ == Step::Itself && outcome_.sent) outcome_.sent();
    }

    const std::string name;

private:
    enum class Step { None, Ask, Bring, Itself };

    void checkAccount() const;
    bool take(rt::Value news);
    void refuse();
    void end(const std::function<void()>& call);

    const rt::Value parameters_;
    const Outcome outcome_;
    const std::string network_;
    Step step_ = Step::None;
    KnownSave known_;      // by the server, when the last request left
    KnownSave keptBefore_; // in the save, until then
    int localAnswersBefore_ = 0;
};

} // namespace hollyfen
