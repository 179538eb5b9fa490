#pragma once

#include "toolkit/containers/PagedList.h"

namespace hollyfen {

// A list without a scroll bar. A row of dots (the children "shape_1", "shape_2" ...) shows the scroll position. A tap on a dot
// scrolls to its position.
class MobileScroll : public PagedList {
public:
    static constexpr const char* VERTICAL = "VERTICAL";
    static constexpr const char* HORIZONTAL = "HORIZONTAL";
    static constexpr double MIN_SCALE = 0.7; // scale of the dot that is farthest from the scroll position

    using PagedList::PagedList;
    std::string orientation = HORIZONTAL; // must be set before setContent is called
    bool isVertical() const override { return orientation == VERTICAL; }

    // Must be called only once, because it disposes the dots that this list does not need. All items must be at the same position
    // before the call, so that the size of `aContent` is the size of one item. Call scrollTo(0) afterwards.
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
    // Number of items, which selects the row of `jumps`. It is reduced if more than three items are visible, because the list
    // then has fewer scroll positions.
    int length_ = 0;
};

} // namespace hollyfen
