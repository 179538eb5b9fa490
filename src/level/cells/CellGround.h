#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// The ground of a cell: grass, glass or nothing. It is twice as large as a cell, so the field shows it at half its size.
class CellGround : public rt::Sprite {
public:
    explicit CellGround(int ground) : type_(ground) {}
    void changeType(int ground);

protected:
    void created() override;

private:
    void draw();

    int type_;
};

} // namespace hollyfen
