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
constexpr double upArrowDegrees = 0, downArrowDegrees = 180, leftArrowDegrees = -90; // rotations of the big arrow, in degrees

constexpr double fontSize = 24, extraBubbleHeight = 25, sidePadding = 18;
// Maximum widths of the speech bubble: beside the cook in portrait orientation, and above her in landscape orientation.
constexpr double wideBubble = 400, narrowBubble = 300;
constexpr double minWidthShare = 0.5, widthTolerance = 4;
// Size of a corner in the picture of the speech bubble, and the scale at which the corners are drawn.
constexpr double bubbleCornerSize = 56, bubbleCornerScale = 0.5;
constexpr double minBubbleHeight = 80;                 // the bubble's tail needs this space if it is in the middle of a side
constexpr double gapBesideCook = 10, gapAboveCook = 5; // between the cook and the bubble; they leave space for the tail
constexpr double relativeFaceY = 0.56; // vertical position of the face in the cook's picture: 0 is the top, 1 the bottom
constexpr double margin = 6;           // minimum distance to the edge of the screen and to areas that must stay visible
constexpr double allowedScales[] = {1.15, 1, 0.85, 0.72};
constexpr HelperPopup::Pose poses[] = {HelperPopup::Pose::LookingUp, HelperPopup::Pose::LookingDown,
                                       HelperPopup::Pose::LookingAtPlayer, HelperPopup::Pose::Winking};

std::string pictureNameOf(HelperPopup::Pose pose) { return "frame" + std::to_string(int(pose)); }

// Draws the speech bubble of the cook with the given size. `picture` shows a bubble of another size. The picture is cut into
// three by three parts, so that only the middle and the sides are stretched, and the corners keep their shape.
void stretchBubble(rt::Sprite& paper, const rt::TexturePtr& picture, double width, double height) {
    paper.disposeChildren(); // removes the previous bubble
    if (!picture) return;

    // Calculate where the picture and the new bubble are cut. For example, a side of 200 with corners of 56 is cut at 0, 56, 144
    // and 200.
    const auto cuts = [](double length, double corner) { return std::array{0.0, corner, length - corner, length}; };
    const auto pictureX = cuts(picture->trimmedFrame().width, bubbleCornerSize),
               pictureY = cuts(picture->trimmedFrame().height, bubbleCornerSize);
    const auto bubbleX = cuts(width, bubbleCornerSize * bubbleCornerScale),
               bubbleY = cuts(height, bubbleCornerSize * bubbleCornerScale);

    // Draw each part of the picture at its place in the bubble, and stretch it to the size of this place.
    for (std::size_t row = 0; row < 3; ++row) {
        for (std::size_t column = 0; column < 3; ++column) {
            const rt::Rect area{pictureX[column], pictureY[row], pictureX[column + 1] - pictureX[column],
                                pictureY[row + 1] - pictureY[row]};
            const auto part = paper.add(rt::make<rt::Picture>(rt::Texture::region(picture, area)));
            part->setPosition(bubbleX[column], bubbleY[row]);
            part->setWidth(bubbleX[column + 1] - bubbleX[column]);
            part->setHeight(bubbleY[row + 1] - bubbleY[row]);
        }
    }
}

// Makes the text box as narrow as possible without adding a line, so that all lines are about equally long. Returns the width of
// the box.
double fitTextWidth(rt::Text& words, double maxWidth) {
    // Sets the width of the box, and returns the height of the text in this box.
    const auto heightAt = [&words](double width) {
        words.setBoxSize(width, 0);
        return words.textBounds().height;
    };

    // At the maximum width, the text has the fewest lines. A narrower box must not make the text higher.
    const double minHeight = heightAt(maxWidth);

    // Find the smallest such width with a binary search. It is at least half of the maximum width.
    double wideEnough = maxWidth, tooNarrow = maxWidth * minWidthShare;
    while (wideEnough - tooNarrow > widthTolerance) {
        const double middle = (wideEnough + tooNarrow) / 2;
        if (heightAt(middle) <= minHeight)
            wideEnough = middle;
        else
            tooNarrow = middle;
    }
    words.setBoxSize(wideEnough, 0);
    return wideEnough;
}

struct Place {
    rt::Rect bounds;
    double coveredArea = 0; // total area of the obstacles that this place would cover
};

// Finds a place on the screen for the cook of the tutorial. Returns the place nearest to `wish` that covers no obstacle. If every
// place covers an obstacle, returns the place that covers the smallest part of the obstacles.
Place nearestFreePlace(rt::Point wish, double width, double height, const std::vector<rt::Rect>& obstacles) {
    // The best place is either at `wish`, or directly beside an obstacle or the edge of the screen. Collect the left and upper
    // edges of these places.
    std::set<double> lefts, tops;
    const auto addEdges = [&](double left, double top) { // moves the place onto the screen if necessary
        lefts.insert(std::max(margin, std::min(left, Dim::W_S - margin - width)));
        tops.insert(std::max(margin, std::min(top, Dim::H_S - margin - height)));
    };
    addEdges(wish.x - width / 2, wish.y - height / 2);
    for (const rt::Rect& obstacle : obstacles) {
        addEdges(obstacle.x - margin - width, obstacle.y - margin - height);
        addEdges(obstacle.right() + margin, obstacle.bottom() + margin);
    }

    // Compares the covered areas first. If they are equal, compares the distances to `wish`.
    const auto isBetter = [wish](const Place& place, const Place& other) {
        const double distance = (place.bounds.centre() - wish).length();
        const double otherDistance = (other.bounds.centre() - wish).length();
        return std::pair{place.coveredArea, distance} < std::pair{other.coveredArea, otherDistance};
    };

    // Try each left edge with each upper edge, and keep the best place.
    std::optional<Place> best;
    for (const double left : lefts) {
        for (const double top : tops) {
            // Calculate how much of the obstacles this place would cover.
            Place place{{left, top, width, height}};
            for (const rt::Rect& obstacle : obstacles) {
                const rt::Rect overlap = obstacle.intersected(place.bounds);
                if (!overlap.empty()) place.coveredArea += overlap.width * overlap.height;
            }
            if (!best || isBetter(place, *best)) best = place;
        }
    }
    return *best;
}

} // namespace

// Called once, when this object is created. Prepares the cook, her speech bubble, the hand and the arrow. They are invisible at
// first.
void HelperPopup::onCreated() {
    Container::onCreated(); // creates the children from the layout
    setTouchable(false);    // touches reach the objects behind

    // The child "helper" contains the cook and her speech bubble. The layout's picture of the bubble stays invisible. Its texture
    // is only used by stretchBubble(), which draws a bubble that fits the text.
    cookWithBubble_ = &getChild<Container>("helper");
    rt::DisplayObject& bubble = cookWithBubble_->getChild("helper_bg");
    bubble.setVisible(false);

    // Create the object into which stretchBubble() draws. Put it at the place of the layout's bubble, behind the text.
    const auto paper = rt::make<rt::Sprite>();
    cookWithBubble_->addAt(paper, cookWithBubble_->indexOf(bubble));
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

// In the tutorial, a cook explains the game in a speech bubble. Writes the text into this bubble.
void HelperPopup::createHint(const std::string& text) {
    auto& words = cookWithBubble_->getChild<Container>("mc_text").getChild<rt::Text>("text_helper");

    // Change only the size and the alignment. The rest of the format comes from the layout.
    rt::TextFormat format = words.format();
    format.size = fontSize;
    format.verticalAlign = rt::Align::Top;
    words.setFormat(format);

    words.setFit(rt::TextFit::GrowHeight); // the text field becomes as high as its text
    words.setText(text);
}

void HelperPopup::setFrameMobile(Pose pose) {
    for (const Pose one : poses) cookWithBubble_->getChild(pictureNameOf(one)).setVisible(one == pose);
}

// Draws the speech bubble of the tutorial's cook, and puts its text into the middle. Returns the area of the bubble.
rt::Rect HelperPopup::layOutBubble(double maxWidth) {
    // Break the text into lines of about the same length.
    Container& textHolder = cookWithBubble_->getChild<Container>("mc_text");
    auto& words = textHolder.getChild<rt::Text>("text_helper");
    const double maxTextWidth = maxWidth - 2 * sidePadding;
    const double textWidth = fitTextWidth(words, maxTextWidth);
    const double textHeight = words.textBounds().height;

    // Draw a bubble that is a little larger than the text. For this, stretch the picture of a bubble to the right size.
    const double width = textWidth + 2 * sidePadding;
    const double height = std::max(textHeight + extraBubbleHeight, minBubbleHeight);
    const auto* const bubblePicture = cookWithBubble_->findChild<rt::Picture>("helper_bg"); // null if the picture is missing
    stretchBubble(*speechBubble_, bubblePicture ? bubblePicture->texture() : nullptr, width, height);

    // Put the text into the middle of the bubble.
    words.setPosition(-textWidth / 2, 0); // centres the text on the position of `textHolder`, which contains it
    textHolder.setPosition(width / 2, (height - textHeight) / 2);
    return {0, 0, width, height};
}

// Places the cook on the right of her speech bubble (`beside`) or below it, and lets the tail of the bubble point at her. Returns
// the area that the cook and the bubble fill together.
rt::Rect HelperPopup::layOutBubbleAndCook(bool beside) {
    const rt::Rect bubble = layOutBubble(beside ? wideBubble : narrowBubble); // draws the bubble with its text
    rt::Rect cook = cookWithBubble_->getChild(pictureNameOf(Pose::LookingAtPlayer)).bounds();

    // Calculate the cook's position, and move the tail to the edge of the bubble.
    rt::DisplayObject& tail = cookWithBubble_->getChild("tail");
    if (beside) { // the tail is in the middle of the bubble's side, at the height of the cook's face
        cook.x = bubble.width + gapBesideCook;
        cook.y = bubble.height / 2 - cook.height * relativeFaceY;
        tail.setRotation(TweenHelper::deg2rad(-90));
        tail.setPosition(bubble.width, bubble.height / 2);
    } else { // the cook stands below the right end of the bubble
        cook.x = bubble.width - cook.width;
        cook.y = bubble.height + gapAboveCook;
        tail.setRotation(0);
        tail.setPosition(cook.x, bubble.height);
    }

    // There is one picture for each pose of the cook. Move all of them, because the caller chooses the pose later.
    for (const Pose pose : poses) cookWithBubble_->getChild(pictureNameOf(pose)).setPosition(cook.x, cook.y);
    return bubble.united(cook);
}

// Shows the cook of the tutorial with her speech bubble, as near as possible to the place `wanted`. She must not cover the areas
// `keepFree`, which the player needs to see.
void HelperPopup::positionHelper(const Placement& wanted, const std::vector<rt::Rect>& keepFree) {
    // Arrange the cook and the bubble in their full size.
    const rt::Rect fullSize = layOutBubbleAndCook(Dim::isPortrait());

    // Try smaller and smaller sizes until they cover none of the areas `keepFree`. If no size is small enough, use the place that
    // covers the smallest part of these areas. nearestFreePlace() only chooses the position, and does not change the size.
    std::optional<Place> best;
    for (const double scale : allowedScales) {
        const Place place = nearestFreePlace(wanted.centre, fullSize.width * scale, fullSize.height * scale, keepFree);
        if (!best || place.coveredArea < best->coveredArea) best = place;
        if (best->coveredArea == 0) break;
    }

    // Calculate the scale of the best place. Example: if it is 170 units wide, and the full size is 200 units, the scale is 0.85.
    const double scale = best->bounds.width / fullSize.width;

    // If the cook must stand on the left of her bubble, mirror both. A negative scale does this.
    const double mirroring = wanted.mirrored ? -1 : 1;

    // Move the cook and the bubble to the middle of this place. For this, their pivot must be in their middle.
    rt::clock().removeTweens(cookWithBubble_); // stops an earlier fade-out
    cookWithBubble_->setPivot(fullSize.centre().x, fullSize.centre().y);
    cookWithBubble_->setPosition(best->bounds.centre().x, best->bounds.centre().y);

    // Set their size.
    cookWithBubble_->setScaleX(scale * mirroring);
    cookWithBubble_->setScaleY(scale);
    cookWithBubble_->getChild("mc_text").setScaleX(mirroring); // mirrors the text a second time, so that the player can read it

    // Show them.
    cookWithBubble_->setAlpha(1);
    cookWithBubble_->setVisible(true);
    setFrameMobile(wanted.pose); // shows the picture of the cook in this pose
}

// -- Hand and arrow

// Shows a hand that moves again and again from `start` by `distance`. In the tutorial, it shows the player how to swap two
// pieces.
void HelperPopup::showSwipeHand(rt::Point start, rt::Point distance, double scale) {
    hideSwipeHand(); // also stops the hand's previous movement

    // Show the hand at its start.
    rt::DisplayObject& hand = getChild("arrow"); // despite its name in the layout, this is the picture of a hand
    hand.setVisible(true);
    hand.setScale(handScale * scale);
    hand.setPosition(start.x, start.y);

    // Let the hand move there and back, until hideSwipeHand() is called.
    rt::clock()
        .tween(&hand, swipeSeconds, rt::Ease::InOutQuad)
        .moveTo(start.x + distance.x, start.y + distance.y)
        .repeatForever()
        .alternateDirection();
}

void HelperPopup::hideSwipeHand() {
    rt::clock().removeTweens(&getChild("arrow"));
    getChild("arrow").setVisible(false);
}

rt::Rect HelperPopup::initBigArrow(const rt::Rect& target) {
    if (Dim::isPortrait()) return pointBigArrow({target.centre().x, target.top()}, downArrowDegrees, {0, bobDistance});
    return pointBigArrow({target.centre().x, target.bottom() + gapBelowTarget}, upArrowDegrees, {0, bobDistance});
}

rt::Rect HelperPopup::initBigArrowForMapLevel(rt::Point tip) { return pointBigArrow(tip, leftArrowDegrees, {bobDistance, 0}); }

// Shows the big arrow of the tutorial with its tip at `tip`. `degrees` is its rotation: 0 points up, 180 points down. The arrow
// moves by the distance `bob` and back, again and again. Returns the area that the arrow covers.
rt::Rect HelperPopup::pointBigArrow(rt::Point tip, double degrees, rt::Point bob) {
    rt::DisplayObject& arrow = getChild("arrow_big");
    rt::clock().removeTweens(&arrow); // stops the movement of the previous call

    // Place the arrow.
    if (!arrow.isVisible()) arrow.setAlpha(0); // lets it fade in below; a visible arrow only moves to the new place
    arrow.setVisible(true);
    arrow.setRotation(TweenHelper::deg2rad(degrees));
    arrow.setPosition(tip.x, tip.y);

    // Let the arrow fade in. If it is already partly visible, this takes less time.
    rt::clock().tween(&arrow, fadeSeconds * (1 - arrow.alpha()), rt::Ease::InQuad).alphaTo(1);

    // Let the arrow move there and back.
    rt::clock()
        .tween(&arrow, bobSeconds, rt::Ease::InOutQuad)
        .moveTo(tip.x + bob.x, tip.y + bob.y)
        .repeatForever()
        .alternateDirection();
    return arrow.bounds();
}

} // namespace hollyfen
