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

// The one queue of requests to the game's servers. It sends one at a time and none twice; each ends with its completion or its
// error handler. When the checker sees no network at the end of a request, the rest waits for the next one that is appended;
// those that must not be forgotten fail instead. Once a server has left two requests in a row without a word, all that wait for
// it fail: the player would wait as long for each.
class ServerLoader : public rt::Owner {
public:
    using Fields = std::vector<std::pair<std::string, std::string>>;
    using Completion = std::function<void(const std::string& body, int status)>; // one that throws has failed too
    using ErrorHandler = std::function<void()>;
    using Writer = std::function<rt::HttpRequest()>; // called when the request's turn has come; one that throws fails it
    enum class OnCancel { Forget, Fail };            // what becomes of a request that still waits when the queue is given up

    static ServerLoader& getInstance();

    // What may be heard of an answer. A status of 400 or above confirms nothing: then it is the `error` alone, and one that tells
    // of none throws.
    static rt::Value heard(const rt::Value& answer, int status);

    static rt::HttpRequest createRequest(const std::string& url, Fields fields);
    void append(rt::HttpRequest request, Completion completion = {}, ErrorHandler error = {},
                OnCancel onCancel = OnCancel::Forget);
    // `server`: its address, to which the writer's request will go. `sent` is called as soon as it is there to hear that.
    void append(std::string server, Writer writer, Completion completion, ErrorHandler error, OnCancel onCancel,
                std::function<void()> sent = {});
    bool isUnsent() const { return unsent_; } // for an error handler: its request has reached nobody for sure
    // For a completion handler: its request is written anew, and goes before any other.
    void repeat() { repeats_ = true; }
    // Gives up everything: the network is gone, or another one was chosen. The running request fails.
    void cancelCurrentLoad();

private:
    struct Item;
    using ItemPtr = std::shared_ptr<Item>;

    void load(ItemPtr item); // its own copy: the writer may append
    void finish(const ItemPtr& item, const rt::HttpResult& result);
    void nextLoad(std::size_t waiting);
    void failAll(std::size_t waiting, const std::function<bool(const Item&)>& isMeant); // of the first so many
    void failRest();

    std::vector<ItemPtr> items_;  // the first is the current one
    std::deque<ItemPtr> failing_; // given up already, and not told of it yet
    bool isLoading_ = false, unsent_ = false, repeats_ = false;
    std::map<std::string, int> silences_; // in a row, by server
};

} // namespace hollyfen
