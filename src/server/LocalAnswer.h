#pragma once

#include <functional>
#include <memory>
#include <utility>

namespace hollyfen {

// The game's own answer to a command. It replaces the server's answer, so the two are never both applied. All copies share one
// function: it runs at most once, however often it is called, and never after `drop`.
class LocalAnswer {
public:
    explicit LocalAnswer(std::function<void()> answer) : answer_(std::make_shared<std::function<void()>>(std::move(answer))) {}
    void operator()() const {
        if (const auto answer = std::exchange(*answer_, {})) answer();
    }
    void drop() const { *answer_ = {}; } // must be called when the server has answered

private:
    std::shared_ptr<std::function<void()>> answer_;
};

} // namespace hollyfen
