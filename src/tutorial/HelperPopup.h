#pragma once

#include "toolkit/containers/Container.h"

#include <string>
#include <vector>

namespace hollyfen {

// The figures that the tutorial shows on the darkened screen: the cook with her speech bubble, the hand that shows how to swap
// two pieces, and the big arrow. All positions are in interface units, starting at the top left corner of the screen. The figures
// ignore touches.
class HelperPopup : public Container {
public:
    // The pictures of the cook. `Below` is for the lower half of the screen, and `Above` is for the upper half. In both pictures,
    // she looks towards the middle of the screen.
    enum class Pose { Below = 1, Above, Plain, Chef };
    struct Stand {
        rt::Point at;          // the centre of the area that contains the cook and her speech bubble
        bool mirrored = false; // true: the cook stands on the left of her speech bubble
        Pose pose = Pose::Plain;
    };

    // Converts a position on a screen of 760 x 650 units to the actual screen.
    static rt::Point onDesign(double x, double y);

    void createHint(const std::string& text); // sets the text in the speech bubble; must be called before positionHelper()
    // Shows the cook and her speech bubble at `stand`. If they would leave the screen or cover one of the areas `keepFree`, they
    // are moved to the nearest free place. If there is no such place, they are drawn smaller.
    void positionHelper(const Stand& stand, const std::vector<rt::Rect>& keepFree);
    void setFrameMobile(Pose pose);
    void showSwipe(rt::Point from, rt::Point way, double scale);

    // Shows the big arrow and returns the area that the arrow covers. In portrait orientation, the arrow is above the target and
    // points down. In landscape orientation, the arrow is below the target and points up.
    rt::Rect initBigArrow(const rt::Rect& target);
    // Shows the big arrow, which points to the left with its tip at `tip`. Returns the area that the arrow covers.
    rt::Rect initBigArrowForMapLevel(rt::Point tip);

    void hideBigArrow() { fadeOut("arrow_big"); }
    void hideCat() { fadeOut("helper"); }
    void hideSwipe();
    void clean(); // hides all figures

protected:
    std::string parseUIClass() const override { return "HelperPopupMoblie"; }
    void created() override;

private:
    // Places the speech bubble beside the cook or above her. Returns the area that contains the cook and the speech bubble.
    rt::Rect arrange(bool beside);
    rt::Rect pointBigArrow(rt::Point tip, double degrees, rt::Point bob);
    void fadeOut(const char* name);

    Container* helper_ = nullptr;
    rt::Sprite* paper_ = nullptr;
};

} // namespace hollyfen
