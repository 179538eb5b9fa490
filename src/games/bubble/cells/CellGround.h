#pragma once

#include "display/Sprite.h"

namespace hollyfen {

// What a cell stands on: grass, glass or nothing to be seen.
class CellGround : public rt::Sprite {
public:
    explicit CellGround(int ground) : ground_(ground) {}
    int getType() const { return ground_; }
    void changeType(int ground); // redraws when the code differs

protected:
    void created() override;

private:
    int ground_;
};

} // namespace hollyfen
