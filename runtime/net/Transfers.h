#pragma once

#include "runtime/net/Http.h"

#include <map>
#include <memory>
#include <mutex>
#include <thread>

namespace rt {

// Moves the bytes of all requests on a thread of its own, so that neither a slow frame holds up a download nor a download a
// frame. What is to be told comes back through the mailbox.
class Transfers {
public:
    // Called on the game's thread, perhaps after the transfers have ended.
    struct Listener {
        void (*progress)(RequestId id, double received, double total);
        void (*outcome)(RequestId id, const HttpResult& result);
    };

    explicit Transfers(Listener listener);
    ~Transfers(); // cancels all

    void start(RequestId id, HttpRequest request, bool loopbackOnly);
    void cancel(RequestId id); // something of it may still lie in the mailbox

private:
    struct Transfer;
    struct Start {
        RequestId id;
        HttpRequest request;
        bool loopbackOnly;
    };

    void work();
    bool takeOrders(); // false: it is time to end
    void finishDone();
    void finish(Transfer& transfer, int code);
    void drop(Transfer& transfer);
    void remove(Transfer& transfer);
    int endIdle(); // milliseconds until the next one may be idle for too long
    void tellProgress(Transfer& transfer);

    const Listener listener_;
    void* const multi_;                                        // of libcurl
    std::map<RequestId, std::unique_ptr<Transfer>> transfers_; // the thread's own

    std::mutex mutex_; // for the orders
    std::vector<Start> starts_;
    std::vector<RequestId> cancels_;
    bool stopping_ = false;
    std::thread thread_;
};

} // namespace rt
