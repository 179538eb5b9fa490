#pragma once

#include "toolkit/containers/Container.h"

#include <string>
#include <vector>

namespace hollyfen {

// What the tutorial draws over its shade: the cook with her bubble, the hand that shows a swap, and the big arrow. It lies at the
// screen's origin, counts in interface units and takes no touches.
class HelperPopup : public Container {
public:
    enum class Pose { Below = 1, Above, Plain, Chef }; // the first two look towards the middle of the screen
    struct Stand {
        rt::Point at;          // the middle of cook and bubble
        bool mirrored = false; // she is on the left of her bubble
        Pose pose = Pose::Plain;
    };

    static rt::Point onDesign(double x, double y); // a place on a screen of 760 by 650, on the real one

    void createHint(const std::string& text); // before she is placed
    // Where she would leave the screen or cover something that has to be seen, she takes the nearest place that is free, and
    // makes herself smaller if there is none.
    void positionHelper(const Stand& stand, const std::vector<rt::Rect>& keepFree);
    void setFrameMobile(Pose pose);
    void showSwipe(rt::Point from, rt::Point way, double scale);

    // Both return the room that the arrow takes.
    rt::Rect initBigArrow(const rt::Rect& target); // from above on an upright screen, from below on a wide one
    rt::Rect initBigArrowForMapLevel(rt::Point tip);

    void hideBigArrow() { fadeOut("arrow_big"); }
    void hideCat() { fadeOut("helper"); }
    void hideSwipe();
    void clean(); // nothing is shown

protected:
    std::string parseUIClass() const override { return "HelperPopupMoblie"; }
    void created() override;

private:
    rt::Rect arrange(bool beside); // returns what cook and bubble take up together
    rt::Rect pointBigArrow(rt::Point tip, double degrees, rt::Point bob);
    void fadeOut(const char* name);

    Container* helper_ = nullptr;
    rt::Sprite* paper_ = nullptr;
};

} // namespace hollyfen
