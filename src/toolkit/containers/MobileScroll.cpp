#include "toolkit/containers/MobileScroll.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {

namespace {

// The position to which a list scrolls when the player taps a page dot.
struct DotTarget {
    enum Kind { NoDot, Position, Fraction } kind = NoDot; // Fraction: `value` is a fraction of `scrollMax`
    double value = 0;
};
constexpr DotTarget noDot{}, start{DotTarget::Position, 0}, second{DotTarget::Position, 1}, third{DotTarget::Position, 2},
    end{DotTarget::Fraction, 1};
constexpr DotTarget fraction(double value) { return {DotTarget::Fraction, value}; }

// A layout contains five page dots, one for each column. Dots with `noDot` are removed, because a short list needs fewer dots.
constexpr DotTarget dotTargets[4][5] = {
    {noDot, noDot, start, end, noDot},                                 // 4 items
    {noDot, start, second, end, noDot},                                // 5 items
    {noDot, start, second, third, end},                                // 6 items
    {fraction(0), fraction(0.25), fraction(0.5), fraction(0.75), end}, // 7 and more items
};
constexpr const char *normalFrame = "1", *highlightedFrame = "2"; // names of the frames (pictures) of a page dot
constexpr int usualVisibleItems = 3, minItemsWithDots = 4, maxItemsWithOwnRow = 7;

const auto& dotTargetsFor(int itemCount) { return dotTargets[std::min(itemCount, maxItemsWithOwnRow) - minItemsWithDots]; }

} // namespace

void MobileScroll::buildFromLayout(LayoutRecordPtr record) {
    PagedList::buildFromLayout(std::move(record));
    for (int number = 1; Container* const dot = findChild<Container>("shape_" + std::to_string(number)); ++number) {
        dots_.push_back(dot);
        dot->on(TOUCH, this, [this, number](rt::Event& event) {
            const auto* const touchEvent = dynamic_cast<rt::TouchEvent*>(&event);
            const bool isTap = touchEvent && touchEvent->ended() && !touchEvent->touch.cancelled;
            if (isTap) scrollToDot(number);
        });
    }
}

void MobileScroll::setContent(rt::Sprite& aContainer, rt::Sprite& aContent, double /*step*/, int customW, int customH) {
    const int itemWidth = customW ? customW : int(aContent.width()), itemHeight = customH ? customH : int(aContent.height());
    constexpr double wholeColumns = 0;
    attachContent(aContainer, aContent);
    calculateGrid(itemWidth, itemHeight, wholeColumns);
    // The number of items determines the number of page dots, but only in a usual list, which shows three items at once. If this
    // list shows more items at once, it needs as many page dots as a usual list with the same number of scroll positions.
    const int itemsInUsualList = int(scrollMax) + usualVisibleItems;
    itemCountForDots_ = std::min(int(items().size()), itemsInUsualList);
    removeUnneededDots(itemCountForDots_);
    for (int i = 0; i < int(items().size()); ++i) {
        const rt::Point corner = itemPosition(i);
        items()[std::size_t(i)]->setPosition(std::floor(corner.x), std::floor(corner.y));
    }
}

// The layout contains enough page dots for a long list. This function removes the page dots that a shorter list does not need. In
// a list with fewer than four items, all page dots are hidden.
void MobileScroll::removeUnneededDots(int itemCount) {
    if (isDisposed()) return;
    if (itemCount < minItemsWithDots) return hideDots();
    const auto& targets = dotTargetsFor(itemCount);
    std::vector<rt::Weak<Container>> keptDots;
    for (std::size_t i = 0; i < dots_.size(); ++i) {
        const bool isUnneeded = i < std::size(targets) && targets[i].kind == DotTarget::NoDot;
        if (isUnneeded)
            dots_[i]->destruct();
        else
            keptDots.push_back(dots_[i]);
    }
    dots_ = std::move(keptDots);
}

void MobileScroll::hideDots() {
    for (const auto& dot : dots_) dot->setVisible(false);
}

// `number`: the dot's number in the layout, from 1 to 5.
void MobileScroll::scrollToDot(int number) {
    if (itemCountForDots_ < minItemsWithDots || number > int(std::size(dotTargets[0]))) return;
    const DotTarget& target = dotTargetsFor(itemCountForDots_)[number - 1];
    stopSnap();
    scrollTo(target.kind == DotTarget::Fraction ? target.value * scrollMax : target.value);
    const bool isBetweenItems = scrollPos() != std::floor(scrollPos());
    if (isBetweenItems) snap();
}

// Highlights the dot that is nearest to the scroll position. The farther a dot is from the scroll position, the smaller it is.
void MobileScroll::showScrollPosition() {
    placeContent();
    std::erase_if(dots_, [](const auto& dot) { return !dot; });
    if (scrollMax <= 0) return hideDots();
    const double gapCount = double(dots_.size()) - 1;
    const double scrolledPart = scrollPos() / scrollMax; // from 0 to 1
    Container* nearest = nullptr;
    for (std::size_t i = 0; i < dots_.size(); ++i) {
        const bool isOnlyDot = gapCount <= 0;
        const double distance = isOnlyDot ? 0 : std::abs(double(i) / gapCount - scrolledPart); // from 0 to 1
        const bool isNearest = isOnlyDot || distance < 0.5 / gapCount;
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
