#include "level/balls/storages/StorageBallPart.h"

#include "level/balls/storages/StorageBall.h"

namespace hollyfen {

void StorageBallPart::onCreated() {
    BaseBall::onCreated();
    std::exchange(shadow_, nullptr)->dispose();
}

bool StorageBallPart::isStorageOfType(int kind) const { return storageBall && storageBall->type == kind; }

} // namespace hollyfen
