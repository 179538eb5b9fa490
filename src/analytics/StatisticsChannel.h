#pragma once

#include "runtime/data/CallbackOwner.h"
#include "runtime/data/Value.h"
#include "runtime/net/Http.h"

#include <deque>
#include <functional>
#include <string>

namespace hollyfen {

// Sends events to a statistics server, one HTTP request at a time. If a request fails, its event is lost.
class StatisticsChannel : public rt::CallbackOwner {
public:
    std::string endpoint; // address of the server; empty: nothing is sent
    std::string appKey, userId, secret;
    std::function<void()> onSend;
    std::function<void(const rt::HttpResult&)> onResult;

    // `values` is a record. Absent members and numbers below 0 are left out.
    void send(const std::string& type, const rt::Value& values);
    void sendRequest(const std::string& fromUser, const std::string& toUsers);
    void sendSocialPostEvent(const std::string& type);
    void sendMissionEvent(std::string_view type, int level, int completion);
    // If `value` is -1, the event contains a counter instead: 0 in the first such event, 1 in the second, and so on.
    void sendCustomEvent(std::string_view type, int value, std::string_view extra);

private:
    std::string signature(const rt::Value& fields) const;
    void sendFirstInQueue();

    std::deque<rt::HttpRequest> requestQueue_; // the first request has been sent; the others are waiting
    int lastCustomEventNumber_ = -1;
};

} // namespace hollyfen
