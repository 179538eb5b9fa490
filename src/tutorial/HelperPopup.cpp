#include "tutorial/HelperPopup.h"

#include "base/Dim.h"
#include "base/TweenHelper.h"
#include "runtime/anim/Clock.h"
#include "runtime/display/Text.h"

#include <algorithm>
#include <set>

namespace hollyfen {

namespace {

constexpr double fadeSeconds = 0.4, bobSeconds = 0.8, bobDistance = 5, swipeSeconds = 1.5;
constexpr double gapBelowTarget = 5, handScale = 0.6;

constexpr double fontSize = 24, extraBubbleHeight = 25, sidePadding = 18;
// Maximum widths of the speech bubble: beside the cook in portrait orientation, and above her in landscape orientation.
constexpr double wideBubble = 400, narrowBubble = 300;
constexpr double minWidthShare = 0.5, widthTolerance = 4;
// Size of a corner in the picture of the speech bubble, and the scale at which the corners are drawn.
constexpr double bubbleCorner = 56, bubbleScale = 0.5;
constexpr double gapForTail = 10, tailRoot = 40; // tailRoot: minimum distance between the bubble's tail and the bubble's corners
constexpr double faceHeight = 0.56; // vertical position of the face in the cook's picture: 0 is the top, 1 the bottom
constexpr double margin = 6;        // minimum distance to the edge of the screen and to areas that must stay visible
constexpr double helperScales[] = {1.15, 1, 0.85, 0.72};
constexpr HelperPopup::Pose poses[] = {HelperPopup::Pose::Below, HelperPopup::Pose::Above, HelperPopup::Pose::Plain,
                                       HelperPopup::Pose::Chef};

std::string pictureNameOf(HelperPopup::Pose pose) { return "frame" + std::to_string(int(pose)); }

// Draws the speech bubble in nine parts, so that only the middle and the sides are stretched, and the corners keep their shape.
void stretchBubble(rt::Sprite& paper, const rt::TexturePtr& picture, double width, double height) {
    paper.removeChildren(true);
    if (!picture) return;
    const auto cuts = [](double length, double corner) { return std::array{0.0, corner, length - corner, length}; };
    const auto fromX = cuts(picture->area().width, bubbleCorner), fromY = cuts(picture->area().height, bubbleCorner);
    const auto toX = cuts(width, bubbleCorner * bubbleScale), toY = cuts(height, bubbleCorner * bubbleScale);
    for (std::size_t y = 0; y < 3; ++y) {
        for (std::size_t x = 0; x < 3; ++x) {
            const rt::Rect area{fromX[x], fromY[y], fromX[x + 1] - fromX[x], fromY[y + 1] - fromY[y]};
            const auto part = paper.add(rt::make<rt::Picture>(rt::Texture::region(picture, area)));
            part->setPosition(toX[x], toY[y]);
            part->setWidth(toX[x + 1] - toX[x]);
            part->setHeight(toY[y + 1] - toY[y]);
        }
    }
}

// Makes the text box as narrow as possible without adding a line, so that all lines are
// about equally long. Returns the width of the box.
double evenOutLines(rt::Text& words, double widest) {
    const auto heightAt = [&words](double width) {
        words.setBoxSize(width, 0);
        return words.textBounds().height;
    };
    const double height = heightAt(widest);
    double width = widest, tooNarrow = widest * minWidthShare;
    while (width - tooNarrow > widthTolerance) {
        const double middle = (width + tooNarrow) / 2;
        (heightAt(middle) <= height ? width : tooNarrow) = middle;
    }
    words.setBoxSize(width, 0);
    return width;
}

struct Place {
    rt::Rect bounds;
    double coveredArea = 0; // total area of the obstacles that this place would cover
};

// Returns the place nearest to `wish` that covers no obstacle. If every place covers an obstacle, returns the place that covers
// the smallest part of the obstacles.
Place nearestFreePlace(rt::Point wish, double width, double height, const std::vector<rt::Rect>& obstacles) {
    // The best place is either at `wish`, or directly beside an obstacle or the edge of the screen. Try only these places.
    std::set<double> lefts, tops;
    const auto tryCorner = [&](double x, double y) {
        lefts.insert(std::max(margin, std::min(x, Dim::W_S - margin - width)));
        tops.insert(std::max(margin, std::min(y, Dim::H_S - margin - height)));
    };
    tryCorner(wish.x - width / 2, wish.y - height / 2);
    for (const rt::Rect& obstacle : obstacles) {
        tryCorner(obstacle.x - margin - width, obstacle.y - margin - height);
        tryCorner(obstacle.right() + margin, obstacle.bottom() + margin);
    }
    const auto rank = [wish](const Place& place) {
        return std::pair{place.coveredArea, (place.bounds.centre() - wish).length()};
    };
    std::optional<Place> best;
    for (const double left : lefts) {
        for (const double top : tops) {
            Place place{{left, top, width, height}};
            for (const rt::Rect& obstacle : obstacles)
                if (const rt::Rect both = obstacle.intersected(place.bounds); !both.empty())
                    place.coveredArea += both.width * both.height;
            if (!best || rank(place) < rank(*best)) best = place;
        }
    }
    return *best;
}

} // namespace

void HelperPopup::onCreated() {
    Container::onCreated();
    setTouchable(false);
    helper_ = &getChild<Container>("helper");
    rt::DisplayObject& bubble = helper_->getChild("helper_bg");
    bubble.setVisible(false); // this object is only needed for its texture, which stretchBubble() uses
    const auto paper = rt::make<rt::Sprite>();
    helper_->addAt(paper, helper_->indexOf(bubble));
    speechBubble_ = paper.get();
    hideAll();
}

void HelperPopup::hideAll() {
    for (const auto& [name, part] : children) {
        rt::clock().removeTweens(part.get());
        part->setVisible(false);
    }
}

void HelperPopup::fadeOut(const char* name) {
    rt::DisplayObject& part = getChild(name);
    rt::clock().removeTweens(&part);
    rt::clock().tween(&part, fadeSeconds, rt::Ease::InQuad).alphaTo(0);
}

// -- The cook

rt::Point HelperPopup::designToScreen(double x, double y) { return {Dim::W_S * x / Dim::SOC_W, Dim::H_S * y / Dim::SOC_H}; }

void HelperPopup::createHint(const std::string& text) {
    auto& words = helper_->getChild<Container>("mc_text").getChild<rt::Text>("text_helper");
    rt::TextFormat format = words.format();
    format.size = fontSize;
    format.verticalAlign = rt::Align::Top;
    words.setFormat(format);
    words.setFit(rt::TextFit::GrowHeight);
    words.setText(text);
}

void HelperPopup::setFrameMobile(Pose pose) {
    for (const Pose one : poses) helper_->getChild(pictureNameOf(one)).setVisible(one == pose);
}

rt::Rect HelperPopup::layOutBubbleAndCook(bool beside) {
    Container& block = helper_->getChild<Container>("mc_text");
    auto& words = block.getChild<rt::Text>("text_helper");
    const double width = evenOutLines(words, (beside ? wideBubble : narrowBubble) - 2 * sidePadding) + 2 * sidePadding;
    const double textHeight = words.textBounds().height;
    const rt::Rect bubble{0, 0, width, std::max(textHeight + extraBubbleHeight, 2 * tailRoot)};
    const auto* const picture = helper_->findChild<rt::Picture>("helper_bg");
    stretchBubble(*speechBubble_, picture ? picture->texture() : nullptr, bubble.width, bubble.height);
    words.setPosition(sidePadding - width / 2, 0); // relative to the centre of `block`, which may be mirrored
    block.setPosition(width / 2, (bubble.height - textHeight) / 2);

    rt::Rect cook = helper_->getChild(pictureNameOf(Pose::Plain)).bounds();
    cook.x = beside ? width + gapForTail : width - cook.width;
    cook.y = beside ? bubble.height / 2 - cook.height * faceHeight : bubble.height + gapForTail / 2;
    for (const Pose pose : poses) helper_->getChild(pictureNameOf(pose)).setPosition(cook.x, cook.y);
    rt::DisplayObject& tail = helper_->getChild("tail");
    tail.setRotation(TweenHelper::deg2rad(beside ? -90 : 0));
    if (beside)
        tail.setPosition(width, bubble.height / 2);
    else
        tail.setPosition(cook.x, bubble.height);
    return bubble.united(cook);
}

void HelperPopup::positionHelper(const Placement& stand, const std::vector<rt::Rect>& keepFree) {
    const rt::Rect whole = layOutBubbleAndCook(Dim::isPortrait());
    std::optional<Place> best;
    for (const double size : helperScales) {
        const Place place = nearestFreePlace(stand.centre, whole.width * size, whole.height * size, keepFree);
        if (!best || place.coveredArea < best->coveredArea) best = place;
        if (best->coveredArea == 0) break;
    }
    const double size = best->bounds.width / whole.width, facing = stand.mirrored ? -1 : 1;
    rt::clock().removeTweens(helper_);
    helper_->setPivot(whole.centre().x, whole.centre().y);
    helper_->setPosition(best->bounds.centre().x, best->bounds.centre().y);
    helper_->setScaleX(size * facing);
    helper_->setScaleY(size);
    helper_->getChild("mc_text").setScaleX(facing);
    helper_->setAlpha(1);
    helper_->setVisible(true);
    setFrameMobile(stand.pose);
}

// -- Hand and arrow

void HelperPopup::showSwipe(rt::Point from, rt::Point way, double scale) {
    hideSwipe();
    rt::DisplayObject& hand = getChild("arrow");
    hand.setVisible(true);
    hand.setScale(handScale * scale);
    hand.setPosition(from.x, from.y);
    rt::clock()
        .tween(&hand, swipeSeconds, rt::Ease::InOutQuad)
        .moveTo(from.x + way.x, from.y + way.y)
        .repeat(0)
        .alternateDirection();
}

void HelperPopup::hideSwipe() {
    rt::clock().removeTweens(&getChild("arrow"));
    getChild("arrow").setVisible(false);
}

rt::Rect HelperPopup::initBigArrow(const rt::Rect& target) {
    if (Dim::isPortrait()) return pointBigArrow({target.centre().x, target.top()}, 180, {0, bobDistance});
    return pointBigArrow({target.centre().x, target.bottom() + gapBelowTarget}, 0, {0, bobDistance});
}

rt::Rect HelperPopup::initBigArrowForMapLevel(rt::Point tip) { return pointBigArrow(tip, -90, {bobDistance, 0}); }

// If the big arrow is already visible, it moves to the new position without fading in again.
rt::Rect HelperPopup::pointBigArrow(rt::Point tip, double degrees, rt::Point bob) {
    rt::DisplayObject& arrow = getChild("arrow_big");
    rt::clock().removeTweens(&arrow);
    if (!arrow.isVisible()) arrow.setAlpha(0);
    arrow.setVisible(true);
    arrow.setRotation(TweenHelper::deg2rad(degrees));
    arrow.setPosition(tip.x, tip.y);
    rt::clock().tween(&arrow, fadeSeconds * (1 - arrow.alpha()), rt::Ease::InQuad).alphaTo(1);
    rt::clock()
        .tween(&arrow, bobSeconds, rt::Ease::InOutQuad)
        .moveTo(tip.x + bob.x, tip.y + bob.y)
        .repeat(0)
        .alternateDirection();
    return arrow.bounds();
}

} // namespace hollyfen
