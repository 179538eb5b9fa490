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
        Good,    // JSON, which may still report an error
        Refused, // JSON with an HTTP error status
        Broken,  // not JSON
        Lost,    // no response, or the request was never sent
    };
    Kind kind;
    rt::Value value; // for Broken and Lost: a record with `error`

    std::string error() const; // error code and message for the log; the rest of the response may contain the token
    bool tellsOfError() const; // true if the response contains an error code of the network
    // Evaluates the response to a request for the player's profile, to find out whether the session is still valid. `ending`: the
    // network's error codes that mean the end of a session. If it is empty, every error code means that there is no session.
    LoginOutcome session(const rt::Value& profiles, const std::vector<int>& ending) const;

private:
    rt::Value told() const;
};

// Sends the API calls for VK, OK and Mail.ru one after another, each only once. Each callback is called exactly once, whatever
// happens, and never before add() has returned. A callback may add new calls.
class RestQueue : public rt::Owner {
public:
    using Done = std::function<void(const RestAnswer&)>;

    static RestQueue& instance();

    // `address` is called just before the request is sent, so that the URL contains the current token.
    void add(std::function<std::string()> address, Done done);
    void hold() { held_ = true; } // sends no further calls until resume()
    void resume();
    void dropAll(); // cancels all calls, including the running one; their callbacks get Lost

private:
    struct Call {
        std::function<std::string()> address;
        Done done;
    };
    void sendFirst();
    void answerFirst(const RestAnswer& answer);

    std::deque<Call> calls_;
    std::uint64_t request_ = 0, refusal_ = 0; // ids of the first call's HTTP request or refusal timer; 0: none running
    bool held_ = false;
};

} // namespace hollyfen
