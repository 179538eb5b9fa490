#pragma once

#include "runtime/display/Picture.h"

namespace hollyfen {

// A star that jumps out of a cell, lands next to the cell and then flies to the bucket on the panel.
class StarMinesweeper : public rt::Picture {
public:
    static constexpr const char* ARRIVED = "complete"; // event: the star has reached the bucket and disposes itself

    using Picture::Picture;
    static std::shared_ptr<StarMinesweeper> create(bool fromMine = false);
    void showAnimation(); // must be called after the star has been placed and added to its parent

private:
    rt::Point landingPoint() const;
    void flyTo(rt::Point target);
    void arrive();
};

} // namespace hollyfen
