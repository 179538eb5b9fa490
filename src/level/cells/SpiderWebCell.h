#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// The web that holds a piece in its cell.
class SpiderWebCell : public rt::Sprite {
public:
    static constexpr const char* PICTURE = "web/web";
    void collect(int delay = 0); // milliseconds; turns into its icon, flies to the web target and counts there

protected:
    void created() override;

private:
    rt::DisplayPtr web_;
};

} // namespace hollyfen
