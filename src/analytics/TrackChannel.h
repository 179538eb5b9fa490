#pragma once

#include "runtime/data/Owner.h"
#include "runtime/data/Value.h"
#include "runtime/net/Http.h"

#include <deque>
#include <functional>
#include <string>

namespace hollyfen {

// The way to a statistics server that takes its events as signed queries, one at a time and in their order. One that fails, or
// that is not answered in time, is dropped.
class TrackChannel : public rt::Owner {
public:
    std::string endpoint; // empty: nothing is sent
    std::string appKey, user, secret;
    std::function<void()> onSend;
    std::function<void(const rt::HttpResult&)> onOutcome;

    // `values` is a record; a member that is absent or below 0 is left out.
    void send(const std::string& type, const rt::Value& values);
    void sendRequest(const std::string& fromUser, const std::string& toUsers);
    void sendPost(const std::string& type);
    void sendMission(std::string_view type, int level, int completion);
    void sendCustom(std::string_view type, int value, std::string_view extra); // a value of -1: the next of 0, 1, 2 ...

private:
    std::string signature(const rt::Value& fields) const;
    void sendFirst();

    std::deque<rt::HttpRequest> queue_; // the first is under way
    int sort_ = -1;
};

} // namespace hollyfen
