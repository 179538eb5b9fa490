#pragma once

#include <functional>
#include <memory>
#include <utility>

namespace hollyfen {

// A function that changes the save in the same way as the server would. The game calls this function if the server does not
// answer.
//
// All copies of a LocalAnswer share the function. So the function runs at most once, and never after `drop`.
class LocalAnswer {
public:
    explicit LocalAnswer(std::function<void()> answer) : answer_(std::make_shared<std::function<void()>>(std::move(answer))) {}
    void operator()() const {
        if (const auto answer = std::exchange(*answer_, {})) answer();
    }
    // Discards the stored function. Must be called when the game applies the server's answer. Otherwise, the save could be
    // changed twice: by the server's answer and by the stored function.
    void drop() const { *answer_ = {}; }

private:
    std::shared_ptr<std::function<void()>> answer_;
};

} // namespace hollyfen
