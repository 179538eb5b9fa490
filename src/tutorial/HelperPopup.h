#pragma once

#include "toolkit/containers/Container.h"

#include <string>
#include <vector>

namespace hollyfen {

// The figures that the tutorial draws on the darkened screen: the cook with her speech bubble, the hand that shows a swap, and
// the big arrow. Positions are in interface units from the top left corner of the screen. The figures ignore touches.
class HelperPopup : public Container {
public:
    enum class Pose { Below = 1, Above, Plain, Chef }; // Below, Above: the cook looks towards the middle of the screen
    struct Stand {
        rt::Point at;          // centre of the area of the cook and her bubble
        bool mirrored = false; // true: the cook stands on the left of her bubble
        Pose pose = Pose::Plain;
    };

    // Converts a position on a screen of 760 x 650 units to the actual screen.
    static rt::Point onDesign(double x, double y);

    void createHint(const std::string& text); // must be called before positionHelper()
    // Places the cook and her bubble. If they would leave the screen or cover an area of `keepFree`, they get the nearest free
    // place. If there is no free place, they are drawn smaller.
    void positionHelper(const Stand& stand, const std::vector<rt::Rect>& keepFree);
    void setFrameMobile(Pose pose);
    void showSwipe(rt::Point from, rt::Point way, double scale);

    // Both functions show the big arrow and return the area that the arrow covers.
    rt::Rect initBigArrow(const rt::Rect& target); // points down at the target in portrait format, and up in landscape format
    rt::Rect initBigArrowForMapLevel(rt::Point tip);

    void hideBigArrow() { fadeOut("arrow_big"); }
    void hideCat() { fadeOut("helper"); }
    void hideSwipe();
    void clean(); // hides all figures

protected:
    std::string parseUIClass() const override { return "HelperPopupMoblie"; }
    void created() override;

private:
    // Places the bubble beside the cook or above her. Returns the area of both.
    rt::Rect arrange(bool beside);
    rt::Rect pointBigArrow(rt::Point tip, double degrees, rt::Point bob);
    void fadeOut(const char* name);

    Container* helper_ = nullptr;
    rt::Sprite* paper_ = nullptr;
};

} // namespace hollyfen
