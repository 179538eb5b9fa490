#include "toolkit/containers/MobileScroll.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {

namespace {

constexpr int dotsInLayout = 5;
constexpr const char *normalFrame = "1", *highlightedFrame = "2"; // names of the frames (pictures) of a page dot

} // namespace

// Called when the list is created or rebuilt. This list has page dots instead of a scroll bar. When the player taps a dot, the
// list scrolls to the dot's position.
void MobileScroll::buildFromLayout(LayoutRecordPtr record) {
    PagedList::buildFromLayout(std::move(record));

    // In the layout, the dots have the names "shape_1", "shape_2" and so on. Find all of them, and listen to taps.
    for (int number = 1; Container* const dot = findChild<Container>("shape_" + std::to_string(number)); ++number) {
        dots_.push_back(dot);
        dot->on(TOUCH, this, [this, dot](rt::Event& event) {
            const auto* const touchEvent = dynamic_cast<rt::TouchEvent*>(&event);
            const bool isTap = touchEvent && touchEvent->ended() && !touchEvent->touch.cancelled;
            if (isTap) scrollToDot(*dot);
        });
    }
}

// Shows the children of `aContent` as the items of this list. `aContainer` is the area of the screen in which the list is
// visible. `customW` and `customH` are the size of the space for one item; 0: measure it. The parameter for the step is ignored,
// because this list always scrolls by whole columns or rows.
void MobileScroll::setContent(rt::Sprite& aContainer, rt::Sprite& aContent, double /*step*/, int customW, int customH) {
    // Measure one item. The caller has put all items at the same place, so together they are as large as one item.
    const int itemWidth = customW ? customW : int(aContent.width()), itemHeight = customH ? customH : int(aContent.height());

    // Add the items to the screen, and let the player drag them. From now on, items() returns the children of `aContent`.
    attachContent(aContainer, aContent);

    // Calculate how many items are visible at once, and how far the list can scroll.
    calculateGrid(itemWidth, itemHeight, /*step=*/0); // 0: scroll by whole columns or rows
    removeUnneededDots();                             // a short list needs fewer page dots

    // Place the items.
    for (int i = 0; i < int(items().size()); ++i) {
        const rt::Point corner = itemPosition(i);
        items()[std::size_t(i)]->setPosition(std::floor(corner.x), std::floor(corner.y));
    }
}

// The list has one page dot for each scroll position, but at most five. The layout always contains five dots. So this function
// removes the dots that a short list does not need.
void MobileScroll::removeUnneededDots() {
    if (isDisposed()) return;
    if (scrollMax <= 0) return hideDots(); // the list cannot scroll

    // Keep the dots in the middle. Example: if three dots are needed, keep the second, third and fourth dot.
    const int neededCount = std::min(int(scrollMax) + 1, dotsInLayout); // the scroll positions are 0 to `scrollMax`
    const int firstNeeded = (dotsInLayout - neededCount + 1) / 2;

    std::vector<rt::Weak<Container>> neededDots;
    for (int i = 0; i < int(dots_.size()); ++i) {
        const rt::Weak<Container>& dot = dots_[std::size_t(i)];
        const bool isNeeded = i >= firstNeeded && i < firstNeeded + neededCount;
        if (isNeeded)
            neededDots.push_back(dot);
        else
            dot->destruct(); // removes the dot from the screen
    }
    dots_ = std::move(neededDots);
}

void MobileScroll::hideDots() {
    for (const auto& dot : dots_) dot->setVisible(false);
}

// Called when the player taps a page dot. The first dot stands for the beginning of the list, the last dot for its end, and the
// other dots for positions between them.
void MobileScroll::scrollToDot(const Container& dot) {
    // Find out which dot was tapped. The first dot has the index 0.
    const auto isTappedDot = [&dot](const rt::Weak<Container>& each) { return each.get() == &dot; };
    const auto index = double(std::ranges::find_if(dots_, isTappedDot) - dots_.begin());
    const double lastIndex = std::max(1.0, double(dots_.size()) - 1); // at least 1, because it is a divisor below

    // Scroll to the dot's position. Example: with five dots and the last scroll position 8, the second dot stands for position 2.
    stopSnap(); // the list may still be moving after a drag
    scrollTo(index * scrollMax / lastIndex);

    // The list must not stop between two items. snap() slowly moves it to a whole column or row.
    const bool isBetweenItems = scrollPos() != std::floor(scrollPos());
    if (isBetweenItems) snap();
}

// Called whenever the scroll position has changed. Moves the items and updates the page dots: the dot that is nearest to the
// scroll position is highlighted, and the dots farther away are smaller.
void MobileScroll::showScrollPosition() {
    placeContent(); // moves the items

    std::erase_if(dots_, [](const auto& dot) { return !dot; }); // forget the dots that no longer exist
    if (scrollMax <= 0) return hideDots();                      // the list cannot scroll

    // The dots are spread evenly over the list, from 0 (its beginning) to 1 (its end). Example: five dots are at 0, 0.25, 0.5,
    // 0.75 and 1.
    const double scrolledPart = scrollPos() / scrollMax; // the scroll position, also from 0 to 1
    const double gapCount = double(dots_.size()) - 1;    // number of gaps between the dots
    const bool isOnlyDot = gapCount <= 0;                // a single dot is always highlighted

    // Set the size and the picture of each dot.
    Container* nearest = nullptr;
    for (std::size_t i = 0; i < dots_.size(); ++i) {
        const double distance = isOnlyDot ? 0 : std::abs(double(i) / gapCount - scrolledPart); // from 0 to 1
        const bool isNearest = isOnlyDot || distance < 0.5 / gapCount;                         // less than half a gap away
        dots_[i]->setScale(MIN_SCALE + (1 - MIN_SCALE) * (1 - distance));
        dots_[i]->setFrame(isNearest ? highlightedFrame : normalFrame);
        if (isNearest) nearest = dots_[i].get();
    }

    // Remember the highlighted dot. If the list is exactly between two dots, no dot is the nearest. Then the previous dot stays
    // highlighted. `highlightedDot_` becomes null by itself when this dot is removed.
    if (nearest)
        highlightedDot_ = nearest;
    else if (highlightedDot_)
        highlightedDot_->setFrame(highlightedFrame);
}

} // namespace hollyfen
