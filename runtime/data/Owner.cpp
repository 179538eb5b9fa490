#include "runtime/data/Owner.h"

#include <utility>
#include <vector>

namespace rt {
namespace {

std::vector<std::shared_ptr<const void>>& released() {
    static std::vector<std::shared_ptr<const void>> objects;
    return objects;
}

} // namespace

Owner* forever() {
    static Owner owner;
    return &owner;
}

void releaseLater(std::shared_ptr<const void> object) {
    if (object) released().push_back(std::move(object));
}

void releaseNow() {
    // Destructors may call releaseLater() again.
    while (!released().empty()) std::exchange(released(), {}).clear();
}

} // namespace rt
