#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// The icon on a box that shows what the box contains: a vegetable or a question mark. The icon tilts when the box cracks.
class BoxBallIcon : public rt::Sprite {
public:
    explicit BoxBallIcon(int boxType) : boxType_(boxType) {}
    void updataRotatinAndPos(int state);

protected:
    void onCreated() override;

private:
    int boxType_;
};

} // namespace hollyfen
