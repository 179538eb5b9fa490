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
    explicit OneTimeCallback(std::function<void()> answer) : call_(std::make_shared<std::function<void()>>(std::move(answer))) {}
    void operator()() const {
        if (const auto answer = std::exchange(*call_, {})) answer();
    }
    // A local answer must be cancelled when the game applies the server's answer. Otherwise, the save could be changed twice.
    void cancel() const { *call_ = {}; }

private:
    std::shared_ptr<std::function<void()>> call_;
};

} // namespace hollyfen
