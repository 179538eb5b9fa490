#pragma once

#include "toolkit/containers/PagedList.h"

namespace hollyfen {

// A list with page dots instead of a scroll bar. When the player taps a page dot, the list scrolls to the dot's position. There
// is one dot for each scroll position, but at most five.
class MobileScroll : public PagedList {
public:
    static constexpr const char* VERTICAL = "VERTICAL";
    static constexpr const char* HORIZONTAL = "HORIZONTAL";
    static constexpr double MIN_SCALE = 0.7; // smallest scale of a page dot; dots near the scroll position are larger

    using PagedList::PagedList;
    std::string orientation = HORIZONTAL; // must be set before setContent is called
    bool isVertical() const override { return orientation == VERTICAL; }

    // Shows the children of `aContent` as a list inside `aContainer`. Call scrollTo(0) after this function.
    // - Call this function only once, because it disposes the page dots that a short list does not need.
    // - Before the call, place all items at the same position. The function measures `aContent` to get the size of one item.
    // - `customW`, `customH`: size of the space for one item; 0: size of `aContent`
    // - `step` is ignored: the list always scrolls by whole columns or rows
    void setContent(rt::Sprite& aContainer, rt::Sprite& aContent, double step = 0, int customW = 0, int customH = 0);

protected:
    void buildFromLayout(LayoutRecordPtr record = {}) override;
    void showScrollPosition() override;
    double snapSeconds() const override { return 0.5; }

private:
    void removeUnneededDots();
    void hideDots();
    void scrollToDot(const Container& dot);

    std::vector<rt::Weak<Container>> dots_;
    rt::Weak<Container> highlightedDot_;
};

} // namespace hollyfen
