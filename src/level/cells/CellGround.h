#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// What a cell stands on: grass, glass or nothing to be seen. Drawn at twice the field's size.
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
