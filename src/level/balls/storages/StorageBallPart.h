#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

class StorageBall;

// One cell of a storage. Not built yet.
class StorageBallPart : public BaseBall {
public:
    rt::Weak<StorageBall> storageBall; // a storage points to itself; none once it has left before its parts
    bool isMovable() const override { return false; }
    bool isCauldron() const override;
    bool isPizza() const override;
};

} // namespace hollyfen
