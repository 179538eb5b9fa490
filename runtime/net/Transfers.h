#pragma once

#include "runtime/net/Http.h"

#include <map>
#include <memory>
#include <mutex>
#include <thread>

namespace rt {

// Runs all HTTP transfers on a separate thread. Sends results and progress to the game's thread through the mailbox.
class Transfers {
public:
    // These functions are called on the game's thread, possibly after the Transfers object was destroyed.
    struct Listener {
        void (*onProgress)(RequestId id, double received, double total);
        void (*onResult)(RequestId id, const HttpResult& result);
    };

    explicit Transfers(Listener listener);
    ~Transfers(); // cancels all transfers

    void start(RequestId id, HttpRequest request, bool loopbackOnly);
    void cancel(RequestId id); // if the result is already in the mailbox, it is still delivered

private:
    struct Transfer;
    struct NewTransfer {
        RequestId id;
        HttpRequest request;
        bool loopbackOnly;
    };

    void runThread();
    bool startAndCancelTransfers(); // false: the thread must end
    void sendResultsOfEndedTransfers();
    void finish(Transfer& transfer, int code);
    void finishWithoutResult(Transfer& transfer);
    void remove(Transfer& transfer);
    void endTimedOutTransfers();
    int millisecondsUntilTimeout() const; // until the next transfer times out; at most a minute
    void reportProgress(Transfer& transfer);

    const Listener listener_;
    void* const curlMulti_;                                    // libcurl's CURLM handle
    std::map<RequestId, std::unique_ptr<Transfer>> transfers_; // while `thread_` is running, no other thread uses this map

    std::mutex mutex_; // protects `newTransfers_`, `cancelledIds_` and `stopping_`
    std::vector<NewTransfer> newTransfers_;
    std::vector<RequestId> cancelledIds_;
    bool stopping_ = false;
    std::thread thread_;
};

} // namespace rt
