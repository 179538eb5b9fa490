#pragma once

#include <functional>
#include <memory>
#include <utility>

namespace hollyfen {

// A function that runs at most once. All copies of a OneTimeCallback share the function.
class OneTimeCallback {
public:
    explicit OneTimeCallback(std::function<void()> function)
        : sharedFunction_(std::make_shared<std::function<void()>>(std::move(function))) {}
    void operator()() const {
        const std::function<void()> function = std::exchange(*sharedFunction_, {}); // a second call finds an empty function
        if (function) function();
    }

private:
    std::shared_ptr<std::function<void()>> sharedFunction_;
};

} // namespace hollyfen
