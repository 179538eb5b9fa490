#pragma once

#include "toolkit/containers/HScroll.h"

namespace hollyfen {

// The vertical version of HScroll. It is filled row by row and scrolls by whole rows.
class VScroll : public HScroll {
public:
    using HScroll::HScroll;
    bool isVertical() const override { return true; }
};

} // namespace hollyfen
