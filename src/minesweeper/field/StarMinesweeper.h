#pragma once

#include "runtime/display/Picture.h"

namespace hollyfen {

// A star that jumps out of a cell, lands next to it and flies to the bucket. If the star is destroyed before it arrives, it sends
// no event.
class StarMinesweeper : public rt::Picture {
public:
    static constexpr const char* COMPLETE = "complete"; // the star has arrived and disposes itself

    using Picture::Picture;
    static std::shared_ptr<StarMinesweeper> factory(bool fromMine = false);
    void showAnimation(); // must be called after the star has got its position and its parent

private:
    rt::Point landingPoint() const;
    void collect(rt::Point target);
    void arrive();
};

} // namespace hollyfen
