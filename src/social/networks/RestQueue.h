#pragma once

#include "runtime/data/Owner.h"
#include "runtime/data/Value.h"
#include "social/networks/LoginOutcome.h"

#include <cstdint>
#include <deque>
#include <functional>
#include <string>
#include <vector>

namespace hollyfen {

struct RestAnswer {
    enum Kind {
        Good,    // JSON, though it may tell of an error
        Refused, // JSON under an error status
        Broken,  // no JSON
        Lost,    // no answer, or never sent
    };
    Kind kind;
    rt::Value value; // of the last two: a record with `error`

    std::string error() const; // for the log: code and message alone, as the rest may repeat the token
    bool tellsOfError() const; // in the network's own words
    // What the answer to a question for the player's profile says about his session. `ending`: the codes by which this network
    // ends one; none: any does, because there is no session.
    LoginOutcome session(const rt::Value& profiles, const std::vector<int>& ending) const;

private:
    rt::Value told() const;
};

// The calls to the interfaces of VK, OK and Mail.ru: one at a time, in their order, each once. Every caller is answered exactly
// once and never inside his call, whatever becomes of it; he may call again from there.
class RestQueue : public rt::Owner {
public:
    using Done = std::function<void(const RestAnswer&)>;

    static RestQueue& instance();

    // The address is asked for when the call goes out, so that it has the token of that moment.
    void add(std::function<std::string()> address, Done done);
    void hold() { held_ = true; } // nothing more goes out
    void resume();
    void dropAll(); // also the one that is under way; they are Lost

private:
    struct Call {
        std::function<std::string()> address;
        Done done;
    };
    void sendFirst();
    void answerFirst(const RestAnswer& answer);

    std::deque<Call> calls_;
    std::uint64_t request_ = 0, refusal_ = 0; // one of them while the first is under way
    bool held_ = false;
};

} // namespace hollyfen
