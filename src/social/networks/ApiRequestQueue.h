#pragma once

#include "runtime/data/CallbackOwner.h"
#include "runtime/data/Value.h"

#include <cstdint>
#include <deque>
#include <functional>
#include <string>

namespace hollyfen {

// The result of a request to the API of a social network.
struct ApiAnswer {
    enum AnswerKind {
        Good,        // the response is JSON; it may still contain an error code of the social network
        Refused,     // the response is JSON, but has an HTTP error status
        InvalidJson, // although the HTTP status reports success
        NoAnswer,    // no response, an HTTP error without JSON, or the request was never sent
    };
    AnswerKind kind;
    rt::Value value; // the response; if `kind` is InvalidJson or NoAnswer, a record that describes the error

    // Returns the error code and the error message for the log. The rest of the response must not be logged, because it may
    // contain secrets.
    std::string errorText() const;
    int errorCode() const; // the error code of the social network; 0: none

private:
    rt::Value errorRecord() const;
};

// A queue for the API requests to VK, OK and Mail.ru. The requests are sent one after another and never repeated.
// Each callback is called exactly once, after add() has returned.
class ApiRequestQueue : public rt::CallbackOwner {
public:
    using AnswerCallback = std::function<void(const ApiAnswer&)>;

    static ApiRequestQueue& instance();

    // `makeUrl` returns the URL of the request. It is called just before the request is sent, so that the URL contains the latest
    // token.
    void add(std::function<std::string()> makeUrl, AnswerCallback done);
    void pause() { isPaused_ = true; } // sends no further requests until resume()
    void resume();
    void cancelAll(); // also cancels the running request; each callback gets an ApiAnswer of the kind NoAnswer

private:
    struct Request {
        std::function<std::string()> makeUrl;
        AnswerCallback done;
    };
    bool isRequestRunning() const { return runningRequest_ != 0 || errorReportTimer_ != 0; }
    void sendNextRequest();
    void pauseAndFailFirstRequest();
    void finishRequestAndSendNext(const ApiAnswer& answer);

    std::deque<Request> requests_;
    // `runningRequest_`: id of the running HTTP request; 0: none
    // `errorReportTimer_`: id of the timer that reports why a request could not be sent; 0: none
    std::uint64_t runningRequest_ = 0, errorReportTimer_ = 0;
    bool isPaused_ = false;
};

} // namespace hollyfen
