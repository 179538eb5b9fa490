#pragma once

#include "runtime/display/Picture.h"

namespace hollyfen {

// A star that pops out of a cell, lands beside it, and flies to the bucket. Freed on its way, it tells nothing.
class StarMinesweeper : public rt::Picture {
public:
    static constexpr const char* COMPLETE = "complete"; // it has arrived, and frees itself

    using Picture::Picture;
    static std::shared_ptr<StarMinesweeper> factory(bool fromMine = false);
    void showAnimation(); // once it has its place and its parent

private:
    rt::Point landingPoint() const;
    void collect(rt::Point target);
    void arrive();
};

} // namespace hollyfen
