#pragma once

#include <functional>
#include <memory>
#include <utility>

namespace hollyfen {

// The game's own answer to a command, which makes the same change as the server would. All copies of a LocalAnswer share one
// function. The function runs at most once, and never after `drop`, so that the change is not made twice.
class LocalAnswer {
public:
    explicit LocalAnswer(std::function<void()> answer) : answer_(std::make_shared<std::function<void()>>(std::move(answer))) {}
    void operator()() const {
        if (const auto answer = std::exchange(*answer_, {})) answer();
    }
    void drop() const { *answer_ = {}; } // must be called when the server's answer was applied

private:
    std::shared_ptr<std::function<void()>> answer_;
};

} // namespace hollyfen
