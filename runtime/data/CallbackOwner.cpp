#include "runtime/data/CallbackOwner.h"

#include <utility>
#include <vector>

namespace rt {
namespace {

std::vector<std::shared_ptr<const void>>& objectsToRelease() {
    static std::vector<std::shared_ptr<const void>> objects;
    return objects;
}

} // namespace

CallbackOwner* permanentCallbackOwner() {
    static CallbackOwner owner;
    return &owner;
}

void releaseLater(std::shared_ptr<const void> object) {
    if (object) objectsToRelease().push_back(std::move(object));
}

void freeUnusedObjects() {
    // Destructors may call releaseLater() again.
    while (!objectsToRelease().empty()) std::exchange(objectsToRelease(), {}).clear();
}

} // namespace rt
