#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// What a box holds: its vegetable, or a question mark. It slips with the label as the box cracks.
class BoxBallIcon : public rt::Sprite {
public:
    explicit BoxBallIcon(int boxType) : boxType_(boxType) {}
    void updataRotatinAndPos(int state);

protected:
    void created() override;

private:
    int boxType_;
};

} // namespace hollyfen
