#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

// The goo that a snail leaves behind. A match in a neighbouring cell or a special piece removes the goo.
class GooBall : public BaseBall {
public:
    bool isMovable() const override { return false; }
    void playCreation(); // lets the goo grow out of the ground
    void collect() override;

private:
    void finishCreation();
};

} // namespace hollyfen
