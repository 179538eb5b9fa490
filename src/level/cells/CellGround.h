#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// Shows the ground of a cell: grass, glass or nothing. The image is twice as large as the cell. The field sets the scale to 0.5.
class CellGround : public rt::Sprite {
public:
    explicit CellGround(int ground) : type_(ground) {}
    void changeType(int ground);

protected:
    void onCreated() override;

private:
    void draw();

    int type_;
};

} // namespace hollyfen
