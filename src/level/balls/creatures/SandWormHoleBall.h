#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

// Where the sand worm went back into the ground. It shrinks with every move; once it is closed it fades and frees itself, and
// whoever aged it takes it out of its cell.
class SandWormHoleBall : public BaseBall {
public:
    static constexpr int LIFE_TIME = 3; // moves that it stays open

    std::shared_ptr<BallImage> draw(const std::string& animation, int subtype = BallType::INHERIT) override;
    rt::DisplayObject* hitTest(rt::Point local) override;
    void upgrade(int delay = 0) override; // a move older
    int lifeStep() const { return lifeStep_; }
    bool closed() const { return lifeStep_ > LIFE_TIME; }
    void destroy() { dispose(); }

protected:
    void created() override;

private:
    int lifeStep_ = 0;
};

} // namespace hollyfen
