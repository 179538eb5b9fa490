#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

// The hole that the sand worm leaves behind. weaken() shrinks the hole after every move. When the hole has closed, the caller
// must remove it from its cell.
class SandWormHoleBall : public BaseBall {
public:
    static constexpr int LIFE_TIME = 3; // number of moves that the hole survives; the next move closes it

    std::shared_ptr<BallImage> draw(const std::string& animation, int subtype = BallType::INHERIT) override;
    rt::DisplayObject* hitTest(rt::Point local) override;
    void weaken() override; // must be called after each move; shrinks or closes the hole
    int lifeStep() const { return lifeStep_; }
    bool hasClosed() const { return lifeStep_ > LIFE_TIME; }
    void destroy() { dispose(); }

protected:
    void onCreated() override;

private:
    int lifeStep_ = 0;
};

} // namespace hollyfen
