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

// The queue for all requests to the game's servers. It sends one request at a time and never retries by itself. Each request ends
// with its completion handler or its error handler.
//
// If there is no network when a request ends, the queue stops until the next request is appended; queued requests with
// OnCancel::Fail fail immediately. After two timeouts in a row from one server, all queued requests to that server fail, because
// the player would have to wait for each of them.
class ServerLoader : public rt::Owner {
public:
    using Fields = std::vector<std::pair<std::string, std::string>>;
    using Completion = std::function<void(const std::string& body, int status)>; // if it throws, the request fails
    using ErrorHandler = std::function<void()>;
    using Writer = std::function<rt::HttpRequest()>; // called just before sending; if it throws, the request fails
    enum class OnCancel { Forget, Fail };            // what to do with a queued request when the queue is cancelled

    static ServerLoader& getInstance();

    // Returns the part of an answer that may be used. If the status is 400 or above, that is only `error`; without an `error`,
    // the function throws.
    static rt::Value heard(const rt::Value& answer, int status);

    static rt::HttpRequest createRequest(const std::string& url, Fields fields);
    void append(rt::HttpRequest request, Completion completion = {}, ErrorHandler error = {},
                OnCancel onCancel = OnCancel::Forget);
    // `server`: the address to which the writer's request will be sent. `sent` is called as soon as there is a connection to the
    // server.
    void append(std::string server, Writer writer, Completion completion, ErrorHandler error, OnCancel onCancel,
                std::function<void()> sent = {});
    bool isUnsent() const { return unsent_; } // for error handlers: true if the request has certainly not reached the server
    // For completion handlers: calls the writer again and sends the new request before all others.
    void repeat() { repeats_ = true; }
    // Cancels the whole queue. Called when the connection is lost or the player switches to another network. The running request
    // fails.
    void cancelCurrentLoad();

private:
    struct Item;
    using ItemPtr = std::shared_ptr<Item>;

    void load(ItemPtr item); // by value, because the writer may append to `items_`
    void finish(const ItemPtr& item, const rt::HttpResult& result);
    void nextLoad(std::size_t waiting);
    void failAll(std::size_t waiting, const std::function<bool(const Item&)>& isMeant); // only among the first `waiting` items
    void failRest();

    std::vector<ItemPtr> items_;  // the first request is being sent
    std::deque<ItemPtr> failing_; // cancelled, but their error handlers have not been called yet
    bool isLoading_ = false, unsent_ = false, repeats_ = false;
    std::map<std::string, int> silences_; // number of timeouts in a row, by server
};

} // namespace hollyfen
