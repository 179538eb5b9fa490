#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

class StorageBall;

// A piece in one cell of a basket, cauldron or pizza.
class StorageBallPart : public BaseBall {
public:
    // The basket, cauldron or pizza; null: removed. A StorageBall points to itself.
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
