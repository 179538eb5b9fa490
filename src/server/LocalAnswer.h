#pragma once

#include <functional>
#include <memory>
#include <utility>

namespace hollyfen {

// The game's own answer to a command. It takes the place of the server's and never stands beside it: of all the ways that lead
// here only the first one runs it, and none after `drop`.
class LocalAnswer {
public:
    explicit LocalAnswer(std::function<void()> answer) : answer_(std::make_shared<std::function<void()>>(std::move(answer))) {}
    void operator()() const {
        if (const auto answer = std::exchange(*answer_, {})) answer();
    }
    void drop() const { *answer_ = {}; } // the server has answered

private:
    std::shared_ptr<std::function<void()>> answer_;
};

} // namespace hollyfen
