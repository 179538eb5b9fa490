#include "toolkit/containers/MobileScroll.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {

namespace {

constexpr int dotsInLayout = 5;
constexpr const char *normalFrame = "1", *highlightedFrame = "2"; // names of the frames (pictures) of a page dot

} // namespace

void MobileScroll::buildFromLayout(LayoutRecordPtr record) {
    PagedList::buildFromLayout(std::move(record));
    for (int number = 1; Container* const dot = findChild<Container>("shape_" + std::to_string(number)); ++number) {
        dots_.push_back(dot);
        dot->on(TOUCH, this, [this, dot](rt::Event& event) {
            const auto* const touchEvent = dynamic_cast<rt::TouchEvent*>(&event);
            const bool isTap = touchEvent && touchEvent->ended() && !touchEvent->touch.cancelled;
            if (isTap) scrollToDot(*dot);
        });
    }
}

// The parameter for the step is ignored, because this list always scrolls by whole columns.
void MobileScroll::setContent(rt::Sprite& aContainer, rt::Sprite& aContent, double /*step*/, int customW, int customH) {
    const int itemWidth = customW ? customW : int(aContent.width()), itemHeight = customH ? customH : int(aContent.height());
    attachContent(aContainer, aContent);
    calculateGrid(itemWidth, itemHeight, /*step=*/0); // 0: the width of a column
    removeUnneededDots();
    for (int i = 0; i < int(items().size()); ++i) {
        const rt::Point corner = itemPosition(i);
        items()[std::size_t(i)]->setPosition(std::floor(corner.x), std::floor(corner.y));
    }
}

// A short list has fewer scroll positions than there are page dots in the layout. This function keeps one dot for each scroll
// position, in the middle of the layout, and removes the other dots.
void MobileScroll::removeUnneededDots() {
    if (isDisposed()) return;
    if (scrollMax <= 0) return hideDots(); // the list cannot scroll
    const int neededCount = std::min(int(scrollMax) + 1, dotsInLayout);
    const int firstNeeded = (dotsInLayout - neededCount + 1) / 2;
    std::vector<rt::Weak<Container>> neededDots;
    for (int i = 0; i < int(dots_.size()); ++i) {
        const rt::Weak<Container>& dot = dots_[std::size_t(i)];
        const bool isNeeded = i >= firstNeeded && i < firstNeeded + neededCount;
        if (isNeeded)
            neededDots.push_back(dot);
        else
            dot->destruct();
    }
    dots_ = std::move(neededDots);
}

void MobileScroll::hideDots() {
    for (const auto& dot : dots_) dot->setVisible(false);
}

// The first dot stands for the beginning of the list, the last dot for its end, and the other dots for positions between them.
void MobileScroll::scrollToDot(const Container& dot) {
    const auto isTappedDot = [&dot](const rt::Weak<Container>& each) { return each.get() == &dot; };
    const auto index = double(std::ranges::find_if(dots_, isTappedDot) - dots_.begin());
    const double lastIndex = std::max(1.0, double(dots_.size()) - 1);
    stopSnap();
    scrollTo(index * scrollMax / lastIndex);
    const bool isBetweenItems = scrollPos() != std::floor(scrollPos());
    if (isBetweenItems) snap();
}

// Highlights the dot that is nearest to the scroll position. The farther a dot is from the scroll position, the smaller it is.
void MobileScroll::showScrollPosition() {
    placeContent();
    std::erase_if(dots_, [](const auto& dot) { return !dot; });
    if (scrollMax <= 0) return hideDots();
    const double scrolledPart = scrollPos() / scrollMax; // from 0 to 1
    const double gapCount = double(dots_.size()) - 1;    // number of gaps between the dots
    const bool isOnlyDot = gapCount <= 0;
    Container* nearest = nullptr;
    for (std::size_t i = 0; i < dots_.size(); ++i) {
        const double distance = isOnlyDot ? 0 : std::abs(double(i) / gapCount - scrolledPart); // from 0 to 1
        const bool isNearest = isOnlyDot || distance < 0.5 / gapCount;                         // less than half a gap away
        dots_[i]->setScale(MIN_SCALE + (1 - MIN_SCALE) * (1 - distance));
        dots_[i]->setFrame(isNearest ? highlightedFrame : normalFrame);
        if (isNearest) nearest = dots_[i].get();
    }
    if (nearest)
        highlightedDot_ = nearest;
    else if (highlightedDot_)
        highlightedDot_->setFrame(highlightedFrame); // exactly between two dots, the previous dot stays highlighted
}

} // namespace hollyfen
