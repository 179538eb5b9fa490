#pragma once

#include <functional>
#include <utility>

namespace hollyfen {

class Delegate {
public:
    // Returns a function `f` that calls `handler` with additional arguments: `f(x)` calls `handler(x, bound...)`.
    template <class Handler, class... Bound>
    static auto create(Handler handler, Bound... bound) {
        return [handler = std::move(handler), ... bound = std::move(bound)](auto&&... arguments) mutable {
            std::invoke(handler, std::forward<decltype(arguments)>(arguments)..., bound...);
        };
    }
};

} // namespace hollyfen
