#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

class StorageBall;

// The piece in one cell of a storage. It shows nothing, not even a shadow, because the storage draws the picture for all its
// cells.
class StorageBallPart : public BaseBall {
public:
    // The storage that this part belongs to. A storage points to itself. Null if the storage was removed before its parts.
    rt::Weak<StorageBall> storageBall;
    bool isMovable() const override { return false; }
    bool isCauldron() const override { return belongsTo(BallType::CAULDRON); }
    bool isPizza() const override { return belongsTo(BallType::PIZZA); }
    std::shared_ptr<BallImage> draw(const std::string&, int = BallType::INHERIT) override { return nullptr; }

protected:
    void created() override;

private:
    bool belongsTo(int kind) const;
};

} // namespace hollyfen
