#include "toolkit/containers/MobileScroll.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {

namespace {

// The position to which a list scrolls when the player taps a page dot.
struct DotTarget {
    enum { Unused, Position, Fraction } kind = Unused; // Fraction: `value` is a fraction of `scrollMax`
    double value = 0;
};
// Where the list scrolls to after a tap on a page dot. Each column belongs to one of the five page dots. The rows are for lists
// with 4 items, 5 items, 6 items, and more items.
constexpr DotTarget dotTargets[4][5] = {
    {{}, {}, {DotTarget::Position, 0}, {DotTarget::Fraction, 1}, {}},
    {{}, {DotTarget::Position, 0}, {DotTarget::Position, 1}, {DotTarget::Fraction, 1}, {}},
    {{}, {DotTarget::Position, 0}, {DotTarget::Position, 1}, {DotTarget::Position, 2}, {DotTarget::Fraction, 1}},
    {{DotTarget::Fraction, 0},
     {DotTarget::Fraction, 0.25},
     {DotTarget::Fraction, 0.5},
     {DotTarget::Fraction, 0.75},
     {DotTarget::Fraction, 1}},
};
constexpr int usualVisibleItems = 3, minItemsWithDots = 4, maxItemsWithOwnDots = 7;

} // namespace

void MobileScroll::parse(LayoutRecordPtr record) {
    PagedList::parse(std::move(record));
    for (int number = 1; Container* const dot = findChild<Container>("shape_" + std::to_string(number)); ++number) {
        dots_.push_back(dot);
        dot->on(TOUCH, this, [this, number](rt::Event& event) {
            if (const auto* touch = dynamic_cast<rt::TouchEvent*>(&event); touch && touch->ended() && !touch->touch.cancelled)
                jumpToDot(number);
        });
    }
}

void MobileScroll::setContent(rt::Sprite& aContainer, rt::Sprite& aContent, double, int customW, int customH) {
    const int width = customW ? customW : int(aContent.width()), height = customH ? customH : int(aContent.height());
    attachContent(aContainer, aContent);
    calculateGrid(width, height, 0);
    // removeUnneededDots() expects a list that shows three items at once. A list that shows more items at once has fewer scroll
    // positions and needs fewer page dots. So count fewer items for this list.
    itemCountForDots_ = std::min(int(items().size()), int(scrollMax) + usualVisibleItems);
    removeUnneededDots(itemCountForDots_);
    for (int i = 0; const rt::DisplayPtr& item : items()) {
        const rt::Point corner = itemPosition(i++);
        item->setPosition(std::floor(corner.x), std::floor(corner.y));
    }
}

// The layout contains enough page dots for a long list. This function removes the page dots that a shorter list does not need. In
// a list with fewer than four items, all page dots are hidden.
void MobileScroll::removeUnneededDots(int items) {
    if (isDisposed()) return;
    if (items < minItemsWithDots) {
        for (const auto& dot : dots_) dot->setVisible(false);
        return;
    }
    const auto& row = dotTargets[std::min(items, maxItemsWithOwnDots) - minItemsWithDots];
    std::vector<rt::Weak<Container>> kept;
    for (std::size_t i = 0; i < dots_.size(); ++i) {
        if (i >= std::size(row) || row[i].kind != DotTarget::Unused)
            kept.push_back(dots_[i]);
        else
            dots_[i]->destruct();
    }
    dots_ = std::move(kept);
}

void MobileScroll::jumpToDot(int dot) {
    if (itemCountForDots_ < minItemsWithDots || dot > int(std::size(dotTargets[0]))) return;
    const DotTarget& target = dotTargets[std::min(itemCountForDots_, maxItemsWithOwnDots) - minItemsWithDots][dot - 1];
    stopSnap();
    scrollTo(target.kind == DotTarget::Fraction ? target.value * scrollMax : target.value);
    if (scrollPos() != std::floor(scrollPos())) snap();
}

void MobileScroll::showScrollPosition() {
    placeContent();
    std::erase_if(dots_, [](const auto& dot) { return !dot; });
    if (scrollMax <= 0) {
        for (const auto& dot : dots_) dot->setVisible(false);
        return;
    }
    const double gaps = double(dots_.size()) - 1, share = scrollPos() / scrollMax;
    Container* large = nullptr;
    for (std::size_t i = 0; i < dots_.size(); ++i) {
        const double distance = gaps > 0 ? std::abs(double(i) / gaps - share) : 0;
        dots_[i]->setScale(MIN_SCALE + (1 - MIN_SCALE) * (1 - distance));
        const bool near = gaps <= 0 || distance < 0.5 / gaps;
        dots_[i]->setFrame(near ? "2" : "1");
        if (near) large = dots_[i].get();
    }
    if (large)
        highlightedDot_ = large;
    else if (highlightedDot_)
        highlightedDot_->setFrame("2"); // halfway between two scroll positions, the previous dot stays highlighted
}

} // namespace hollyfen
