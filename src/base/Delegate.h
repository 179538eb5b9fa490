#pragma once

#include <functional>
#include <utility>

namespace hollyfen {

class Delegate {
public:
    // Returns a function that calls `handler` with its own arguments, followed by the bound ones.
    template <class Handler, class... Bound>
    static auto create(Handler handler, Bound... bound) {
        return [handler = std::move(handler), ... bound = std::move(bound)](auto&&... arguments) mutable {
            std::invoke(handler, std::forward<decltype(arguments)>(arguments)..., bound...);
        };
    }
};

} // namespace hollyfen
