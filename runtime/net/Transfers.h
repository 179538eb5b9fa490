#pragma once

#include "net/Http.h"

#include <condition_variable>
#include <map>
#include <mutex>
#include <optional>
#include <thread>

namespace rt {

// Moves the bytes of all requests on a thread of its own, so that neither a slow frame holds up a download nor a download a frame. The
// game's thread starts and cancels, and collects what has been reported.
class Transfers {
public:
    struct Report {
        RequestId id = 0;
        double received = 0, total = 0;
        std::optional<HttpResult> result; // the last report of this request
    };

    Transfers();
    ~Transfers(); // cancels all

    void start(RequestId id, HttpRequest request, bool loopbackOnly);
    void cancel(RequestId id); // a report of it may still lie among those to collect
    std::vector<Report> collect();

private:
    struct Transfer;
    struct Start {
        RequestId id;
        HttpRequest request;
        bool loopbackOnly;
    };

    void work();
    void takeOrders();
    void finishDone();
    void finish(Transfer& transfer, int code);
    int endIdle(); // milliseconds until the next one may be idle for too long
    void report(Report report);

    void* multi_; // of libcurl
    std::map<RequestId, std::unique_ptr<Transfer>> transfers_; // the thread's own

    std::mutex mutex_; // for all below
    std::vector<Start> starts_;
    std::vector<RequestId> cancels_;
    std::map<RequestId, Report> reports_;
    bool stopping_ = false;
    std::thread thread_;
};

} // namespace rt
