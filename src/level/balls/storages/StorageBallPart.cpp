#include "level/balls/storages/StorageBallPart.h"

#include "level/balls/storages/StorageBall.h"

namespace hollyfen {

void StorageBallPart::created() {
    BaseBall::created();
    std::exchange(shadow_, nullptr)->dispose();
}

bool StorageBallPart::belongsTo(int kind) const { return storageBall && storageBall->type == kind; }

} // namespace hollyfen
