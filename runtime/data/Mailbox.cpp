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
std::condition_variable answered;
std::vector<std::function<void()>> letters;
int expected = 0;
// True if `letters` contains a function from post(). Functions from report() do not count, because most of them only deliver
// progress or log messages. awaitNext() does not wait for these messages.
bool hasAnswer = false;

std::vector<std::function<void()>> takeAll() {
    const std::lock_guard lock(mutex);
    hasAnswer = false;
    return std::exchange(letters, {});
}

} // namespace

void expect() {
    const std::lock_guard lock(mutex);
    ++expected;
}

void post(std::function<void()> letter) {
    const std::lock_guard lock(mutex);
    letters.push_back(std::move(letter));
    expected = std::max(expected - 1, 0);
    hasAnswer = true;
    answered.notify_all();
}

void report(std::function<void()> letter) {
    const std::lock_guard lock(mutex);
    letters.push_back(std::move(letter));
}

bool waiting() {
    const std::lock_guard lock(mutex);
    return expected > 0 || !letters.empty();
}

void awaitAll() {
    std::unique_lock lock(mutex);
    answered.wait(lock, [] { return expected == 0; });
}

void awaitNext(double realSeconds) {
    std::unique_lock lock(mutex);
    answered.wait_for(lock, std::chrono::duration<double>(realSeconds), [] { return hasAnswer; });
}

void deliver() {
    for (const auto& letter : takeAll()) guarded("delivery", letter);
}

void clear() {
    // The dropped functions are destroyed without the lock, because destructors of the objects that they own may call post().
    const auto dropped = takeAll();
    const std::lock_guard lock(mutex);
    expected = 0;
}

} // namespace rt::mailbox
