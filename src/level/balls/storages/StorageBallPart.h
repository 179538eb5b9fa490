#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

class StorageBall;

// One cell of a storage. It shows nothing, not even a shadow: the storage draws its whole block.
class StorageBallPart : public BaseBall {
public:
    // The storage that this cell belongs to. A storage points to itself. Null if the storage was removed before its parts.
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
