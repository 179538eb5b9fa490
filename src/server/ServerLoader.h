#pragma once

#include "runtime/data/Owner.h"
#include "runtime/data/Value.h"
#include "runtime/net/Http.h"

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace hollyfen {

// Sends all requests to the game's servers, one after the other. Failed requests are never repeated.
//
// Without an internet connection, a waiting request either fails immediately (`OnCancel::Fail`) or waits for the next call of
// `append` (`OnCancel::Forget`). If a server does not respond to two requests in a row, all waiting requests to this server fail.
// Otherwise the player would have to wait for each timeout.
class ServerLoader : public rt::Owner {
public:
    using Fields = std::vector<std::pair<std::string, std::string>>;
    using Completion = std::function<void(const std::string& body, int status)>; // if the function throws, the request fails
    using ErrorHandler = std::function<void()>;
    using Writer = std::function<rt::HttpRequest()>; // called just before the request is sent; if it throws, the request fails
    // What happens to a waiting request when the queue is cancelled. Forget: the request is removed. Fail: its error handler is
    // called.
    enum class OnCancel { Forget, Fail };

    static ServerLoader& getInstance();

    // Returns the answer. If the HTTP status is 400 or above, returns only the member `error`. Throws an exception if this member
    // is missing.
    static rt::Value heard(const rt::Value& answer, int status);

    static rt::HttpRequest createRequest(const std::string& url, Fields fields);
    void append(rt::HttpRequest request, Completion completion = {}, ErrorHandler error = {},
                OnCancel onCancel = OnCancel::Forget);
    // `server` is the address to which the request will be sent. `sent` is called as soon as the connection for the request is
    // open.
    void append(std::string server, Writer writer, Completion completion, ErrorHandler error, OnCancel onCancel,
                std::function<void()> sent = {});
    // Must be called only by an error handler. Returns true if the failed request has certainly not reached the server.
    bool isUnsent() const { return unsent_; }
    // Must be called only by a completion handler. The `Writer` function then creates the request again, and the new request is
    // sent before all waiting requests.
    void repeat() { repeats_ = true; }
    // Cancels all requests, for example when the connection is lost or the player switches to another social network. The request
    // that is being sent fails.
    void cancelCurrentLoad();

private:
    struct Item;
    using ItemPtr = std::shared_ptr<Item>;

    void load(ItemPtr item); // passed by value, because the writer may append to `items_`
    void finish(const ItemPtr& item, const rt::HttpResult& result);
    // Removes the first request and sends the next one. `waiting`: number of the next requests that also fail if their server has
    // not responded twice in a row.
    void nextLoad(std::size_t waiting);
    // Checks the first `waiting` requests in the queue. If `isMeant` returns true for a request, removes it and calls its error
    // handler.
    void failAll(std::size_t waiting, const std::function<bool(const Item&)>& isMeant);
    void failRest();

    std::vector<ItemPtr> items_;  // all requests in the queue; the first one is being sent
    std::deque<ItemPtr> failing_; // cancelled requests whose error handlers have not been called yet
    bool isLoading_ = false, unsent_ = false, repeats_ = false;
    std::map<std::string, int> silences_; // key: server; value: number of timeouts in a row
};

} // namespace hollyfen
