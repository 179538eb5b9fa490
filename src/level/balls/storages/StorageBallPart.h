#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

class StorageBall;

// The piece in one cell of a storage (a basket, cauldron or pizza). It shows nothing, because the storage draws one picture for
// all its cells.
class StorageBallPart : public BaseBall {
public:
    // The storage to which this part belongs. A StorageBall is also a part and points to itself. Null if the storage has been
    // removed.
    rt::Weak<StorageBall> storageBall;
    bool isMovable() const override { return false; }
    bool isCauldron() const override { return isStorageOfType(BallType::CAULDRON); }
    bool isPizza() const override { return isStorageOfType(BallType::PIZZA); }
    std::shared_ptr<BallImage> draw(const std::string&, int = BallType::INHERIT) override { return nullptr; }

protected:
    void onCreated() override;

private:
    bool isStorageOfType(int kind) const;
};

} // namespace hollyfen
