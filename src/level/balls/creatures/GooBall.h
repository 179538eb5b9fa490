#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

// What a snail leaves behind. It stays where it is until a match beside it or a power takes it.
class GooBall : public BaseBall {
public:
    bool isMovable() const override { return false; }
    void playCreation(); // swells out of the ground
    void collect(int delay = 0) override;

private:
    void finishCreation();
};

} // namespace hollyfen
