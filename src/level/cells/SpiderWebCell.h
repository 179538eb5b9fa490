#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// Shows the spider web that holds a piece in its cell.
class SpiderWebCell : public rt::Sprite {
public:
    static constexpr const char* SPIDER_WEB_TEXTURE = "web/web";
    // Turns the web into an icon, which flies to the counter of collected webs. `delay`: milliseconds.
    void collect(int delay = 0);

protected:
    void onCreated() override;

private:
    rt::DisplayObjectPtr web_;
};

} // namespace hollyfen
