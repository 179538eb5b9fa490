#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

// The goo that a snail leaves behind. It cannot be moved. A match beside it or a power removes it.
class GooBall : public BaseBall {
public:
    bool isMovable() const override { return false; }
    void playCreation(); // lets the goo grow out of the ground
    void collect(int delay = 0) override;

private:
    void finishCreation();
};

} // namespace hollyfen
