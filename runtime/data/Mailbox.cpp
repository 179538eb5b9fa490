#include "runtime/data/Mailbox.h"

#include "runtime/data/Guard.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <utility>
#include <vector>

namespace rt::mailbox {
namespace {

std::mutex mutex;
std::condition_variable resultArrived;
std::vector<std::function<void()>> messages;
int expectedResultCount = 0;
// True if `messages` contains a function from postResultCallback(). Functions from post() do not count, because most of them
// only deliver progress or log messages. awaitNextResult() does not wait for these messages.
bool hasPostedResult = false;

std::vector<std::function<void()>> takeAllMessages() {
    const std::lock_guard lock(mutex);
    hasPostedResult = false;
    return std::exchange(messages, {});
}

} // namespace

void expectResult() {
    const std::lock_guard lock(mutex);
    ++expectedResultCount;
}

void postResultCallback(std::function<void()> message) {
    const std::lock_guard lock(mutex);
    messages.push_back(std::move(message));
    expectedResultCount = std::max(expectedResultCount - 1, 0);
    hasPostedResult = true;
    resultArrived.notify_all();
}

void post(std::function<void()> message) {
    const std::lock_guard lock(mutex);
    messages.push_back(std::move(message));
}

bool hasPendingMessages() {
    const std::lock_guard lock(mutex);
    return expectedResultCount > 0 || !messages.empty();
}

void awaitAllResults() {
    std::unique_lock lock(mutex);
    resultArrived.wait(lock, [] { return expectedResultCount == 0; });
}

void awaitNextResult(double realSeconds) {
    std::unique_lock lock(mutex);
    resultArrived.wait_for(lock, std::chrono::duration<double>(realSeconds), [] { return hasPostedResult; });
}

void deliverMessages() {
    for (const auto& message : takeAllMessages()) runGuarded("delivery", message);
}

void clear() {
    // The dropped functions are destroyed without the lock, because destructors of the objects that they own may call
    // postResultCallback().
    const auto droppedMessages = takeAllMessages();
    const std::lock_guard lock(mutex);
    expectedResultCount = 0;
}

} // namespace rt::mailbox
