#pragma once

#include "toolkit/containers/Container.h"

#include <string>
#include <vector>

namespace hollyfen {

// The figures of the tutorial: the cook with her speech bubble, the hand that shows how to swap two pieces, and the big arrow.
// All positions are in interface units, from the top left corner of the screen.
class HelperPopup : public Container {
public:
    // The pictures of the cook. Use `LookingUp` when she stands in the lower half of the screen, and `LookingDown` when she
    // stands in the upper half.
    enum class Pose { LookingUp = 1, LookingDown, LookingAtPlayer, Winking };
    struct Placement {
        rt::Point centre;      // the centre of the area that contains the cook and her speech bubble
        bool mirrored = false; // true: the cook stands on the left of her speech bubble
        Pose pose = Pose::LookingAtPlayer;
    };

    // Converts a position on a screen of 760 x 650 units to the actual screen.
    static rt::Point designToScreen(double x, double y);

    void createHint(const std::string& text); // sets the text in the speech bubble; must be called before positionHelper()
    // Shows the cook and her speech bubble at the place `wanted`. If necessary, moves and shrinks them, so that the areas
    // `keepFree` stay visible.
    void positionHelper(const Placement& wanted, const std::vector<rt::Rect>& keepFree);
    void setFrameMobile(Pose pose);
    void showSwipeHand(rt::Point start, rt::Point distance, double scale); // shows a hand that repeatedly moves by `distance`

    // Shows the big arrow above the target in portrait orientation, and below it in landscape
    // orientation. Returns the area that the arrow covers.
    rt::Rect initBigArrow(const rt::Rect& target);
    // Shows the big arrow, which points to the left with its tip at `tip`. Returns the area that the arrow covers.
    rt::Rect initBigArrowForMapLevel(rt::Point tip);

    void hideBigArrow() { fadeOut("arrow_big"); }
    void hideCat() { fadeOut("helper"); }
    void hideSwipeHand();
    void hideAll();

protected:
    std::string parseUIClass() const override { return "HelperPopupMoblie"; }
    void onCreated() override;

private:
    // Places the speech bubble beside the cook or above her. Returns the area that contains the cook and the speech bubble.
    rt::Rect layOutBubbleAndCook(bool beside);
    rt::Rect layOutBubble(double maxWidth);
    rt::Rect pointBigArrow(rt::Point tip, double degrees, rt::Point bob);
    void fadeOut(const char* name);

    Container* cookWithBubble_ = nullptr;
    rt::Sprite* speechBubble_ = nullptr;
};

} // namespace hollyfen
