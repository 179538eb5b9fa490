#pragma once

#include "toolkit/containers/HScroll.h"

namespace hollyfen {

// A vertical list with a scroll bar. The list is filled row by row and scrolls by whole rows.
class VScroll : public HScroll {
public:
    using HScroll::HScroll;
    bool isVertical() const override { return true; }
};

} // namespace hollyfen
