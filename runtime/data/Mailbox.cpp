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
std::condition_variable allPosted;
std::vector<std::function<void()>> letters;
int expected = 0;

std::vector<std::function<void()>> takeAll() {
    const std::lock_guard lock(mutex);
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
    if (expected == 0) allPosted.notify_all();
}

void report(std::function<void()> letter) {
    const std::lock_guard lock(mutex);
    letters.push_back(std::move(letter));
}

bool waiting() {
    const std::lock_guard lock(mutex);
    return expected > 0 || !letters.empty();
}

bool awaitAll(double realSeconds) {
    std::unique_lock lock(mutex);
    return allPosted.wait_for(lock, std::chrono::duration<double>(realSeconds), [] { return expected == 0; });
}

void deliver() {
    for (const auto& letter : takeAll()) guarded("delivery", letter);
}

void clear() {
    // The letters may own objects that post again while they go, so they end outside the lock.
    const auto dropped = takeAll();
    const std::lock_guard lock(mutex);
    expected = 0;
}

} // namespace rt::mailbox
