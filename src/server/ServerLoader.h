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
class ServerLoader : public rt::Owner {
public:
    using Fields = std::vector<std::pair<std::string, std::string>>;
    using Completion = std::function<void(const std::string& body, int status)>; // if the function throws, the request fails
    using ErrorHandler = std::function<void()>;
    using Writer = std::function<rt::HttpRequest()>; // called when the request is sent; if it throws, the request fails
    // What happens to a waiting request in a cancelled queue: only `Fail` calls its error handler.
    enum class OnCancel { Forget, Fail };

    static ServerLoader& getInstance();

    // Returns the answer; for an HTTP status from 400, only its member `error`. Throws if this member is missing.
    static rt::Value heard(const rt::Value& answer, int status);

    static rt::HttpRequest createRequest(const std::string& url, Fields fields);
    void append(rt::HttpRequest request, Completion completion = {}, ErrorHandler error = {},
                OnCancel onCancel = OnCancel::Forget);
    // `server`: the address of the request. `sent` is called as soon as the connection is open.
    void append(std::string server, Writer writer, Completion completion, ErrorHandler error, OnCancel onCancel,
                std::function<void()> sent = {});
    // Must be called only by an error handler. Returns true if the failed request has certainly not reached the server.
    bool isUnsent() const { return unsent_; }
    // Must be called only by a completion handler. Creates the request again, and sends it next.
    void repeat() { repeats_ = true; }
    // Cancels all requests, for example when the connection is lost. The request that is being sent fails.
    void cancelCurrentLoad();

private:
    struct Item;
    using ItemPtr = std::shared_ptr<Item>;

    void load(ItemPtr item); // passed by value, because the writer may append to `items_`
    void finish(const ItemPtr& item, const rt::HttpResult& result);
    // Removes the first request and sends the next one. `waiting`: number of later requests that may fail too.
    void nextLoad(std::size_t waiting);
    // Fails the requests for which `isMeant` returns true. Checks only the first `waiting` requests.
    void failAll(std::size_t waiting, const std::function<bool(const Item&)>& isMeant);
    void failRest();

    std::vector<ItemPtr> items_;  // all requests in the queue; the first one is being sent
    std::deque<ItemPtr> failing_; // cancelled requests whose error handlers have not been called yet
    bool isLoading_ = false, unsent_ = false, repeats_ = false;
    std::map<std::string, int> silences_; // key: server; value: number of timeouts in a row
};

} // namespace hollyfen
