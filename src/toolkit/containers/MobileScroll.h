#pragma once

#include "toolkit/containers/PagedList.h"

namespace hollyfen {

// A list with a row of dots instead of a scroll bar. The dots are the children "shape_1", "shape_2" and so on. A highlighted dot
// shows the scroll position. When the player taps a dot, the list scrolls to the dot's position.
class MobileScroll : public PagedList {
public:
    static constexpr const char* VERTICAL = "VERTICAL";
    static constexpr const char* HORIZONTAL = "HORIZONTAL";
    static constexpr double MIN_SCALE = 0.7; // smallest scale of a dot; dots near the scroll position are larger

    using PagedList::PagedList;
    std::string orientation = HORIZONTAL; // must be set before setContent is called
    bool isVertical() const override { return orientation == VERTICAL; }

    // Shows the children of `aContent` as a list inside `aContainer`. Afterwards, call scrollTo(0).
    // - Call setContent only once, because it disposes the dots that this list does not need.
    // - All items must be at the same position when setContent is called, so that `aContent` is as large as one item.
    void setContent(rt::Sprite& aContainer, rt::Sprite& aContent, double step = 0, int customW = 0, int customH = 0);

protected:
    void parse(ParseRecordPtr record = {}) override;
    void showPosition() override;
    double snapSeconds() const override { return 0.5; }

private:
    void keepDots(int items);
    void jump(int dot);

    std::vector<rt::Weak<Container>> dots_;
    rt::Weak<Container> largeDot_;
    // Number of items in the list. If more than three items are visible at once, the additional visible items are not counted,
    // because the list then has fewer scroll positions.
    int length_ = 0;
};

} // namespace hollyfen
