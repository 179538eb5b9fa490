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
std::condition_variable messageArrived;
std::vector<std::function<void()>> messages;
int expectedMessageCount = 0;
// True if `messages` contains a function from postExpectedMessage(). Functions from post() do not count, because most of them
// only deliver progress or log messages. awaitNextMessage() does not wait for these messages.
bool hasExpectedMessage = false;

std::vector<std::function<void()>> takeAllMessages() {
    const std::lock_guard lock(mutex);
    hasExpectedMessage = false;
    return std::exchange(messages, {});
}

} // namespace

void expectMessage() {
    const std::lock_guard lock(mutex);
    ++expectedMessageCount;
}

void postExpectedMessage(std::function<void()> message) {
    const std::lock_guard lock(mutex);
    messages.push_back(std::move(message));
    expectedMessageCount = std::max(expectedMessageCount - 1, 0);
    hasExpectedMessage = true;
    messageArrived.notify_all();
}

void post(std::function<void()> message) {
    const std::lock_guard lock(mutex);
    messages.push_back(std::move(message));
}

bool hasPendingMessages() {
    const std::lock_guard lock(mutex);
    return expectedMessageCount > 0 || !messages.empty();
}

void awaitAllExpectedMessages() {
    std::unique_lock lock(mutex);
    messageArrived.wait(lock, [] { return expectedMessageCount == 0; });
}

void awaitNextMessage(double realSeconds) {
    std::unique_lock lock(mutex);
    messageArrived.wait_for(lock, std::chrono::duration<double>(realSeconds), [] { return hasExpectedMessage; });
}

void deliverMessages() {
    for (const auto& message : takeAllMessages()) runGuarded("delivery", message);
}

void clear() {
    // The dropped functions are destroyed without the lock, because destructors of the objects that they own may call
    // postExpectedMessage().
    const auto droppedMessages = takeAllMessages();
    const std::lock_guard lock(mutex);
    expectedMessageCount = 0;
}

} // namespace rt::mailbox
