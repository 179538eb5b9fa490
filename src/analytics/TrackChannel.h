#pragma once

#include "runtime/data/Owner.h"
#include "runtime/data/Value.h"
#include "runtime/net/Http.h"

#include <deque>
#include <functional>
#include <string>

namespace hollyfen {

// Sends events as signed queries to a statistics server, one at a time and in order. An event is dropped if its request fails or
// times out.
class TrackChannel : public rt::Owner {
public:
    std::string endpoint; // empty: nothing is sent
    std::string appKey, user, secret;
    std::function<void()> onSend;
    std::function<void(const rt::HttpResult&)> onOutcome;

    // `values` is a record. Absent members and numbers below 0 are left out.
    void send(const std::string& type, const rt::Value& values);
    void sendRequest(const std::string& fromUser, const std::string& toUsers);
    void sendPost(const std::string& type);
    void sendMission(std::string_view type, int level, int completion);
    // `value` -1: a sequence number is sent instead, starting with 0.
    void sendCustom(std::string_view type, int value, std::string_view extra);

private:
    std::string signature(const rt::Value& fields) const;
    void sendFirst();

    std::deque<rt::HttpRequest> queue_; // the first request is being sent
    int sort_ = -1;
};

} // namespace hollyfen
