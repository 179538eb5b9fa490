#pragma once

#include <functional>
#include <memory>
#include <utility>

namespace hollyfen {

// A function that runs at most once, and never after `cancel`. All copies of a OneTimeCallback share the function.
//
// Mostly used for the local answer to a command: a function that changes the save in the same way as the server would. The game
// calls this function if the server does not answer.
class OneTimeCallback {
public:
    explicit OneTimeCallback(std::function<void()> function)
        : sharedFunction_(std::make_shared<std::function<void()>>(std::move(function))) {}
    void operator()() const {
        const std::function<void()> function = std::exchange(*sharedFunction_, {}); // a second call finds an empty function
        if (function) function();
    }
    // A local answer must be cancelled as soon as the server's answer is applied. If an exception follows, the command fails, and
    // the save would otherwise be changed twice.
    void cancel() const { *sharedFunction_ = {}; }

private:
    std::shared_ptr<std::function<void()>> sharedFunction_;
};

} // namespace hollyfen
