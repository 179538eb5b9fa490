#pragma once

#include "toolkit/containers/Container.h"

#include <string>
#include <vector>

namespace hollyfen {

// The tutorial's figures: the cook, the hand and the big arrow. Positions are in interface units.
class HelperPopup : public Container {
public:
    // `Below` is for the lower half of the screen, `Above` for the upper half.
    enum class Pose { Below = 1, Above, Plain, Chef };
    struct Stand {
        rt::Point at;          // the centre of the area that contains the cook and her speech bubble
        bool mirrored = false; // true: the cook stands on the left of her speech bubble
        Pose pose = Pose::Plain;
    };

    // Converts a position on a screen of 760 x 650 units to the actual screen.
    static rt::Point onDesign(double x, double y);

    void createHint(const std::string& text); // sets the text for the next positionHelper()
    // Shows the cook and her speech bubble. The areas `keepFree` stay visible.
    void positionHelper(const Stand& stand, const std::vector<rt::Rect>& keepFree);
    void setFrameMobile(Pose pose);
    void showSwipe(rt::Point from, rt::Point way, double scale);

    // Shows the big arrow beside the target. Returns the area that the arrow covers.
    rt::Rect initBigArrow(const rt::Rect& target);
    // Points the big arrow to the left. Returns the area that the arrow covers.
    rt::Rect initBigArrowForMapLevel(rt::Point tip);

    void hideBigArrow() { fadeOut("arrow_big"); }
    void hideCat() { fadeOut("helper"); }
    void hideSwipe();
    void clean(); // hides all figures

protected:
    std::string parseUIClass() const override { return "HelperPopupMoblie"; }
    void created() override;

private:
    // Returns the area that contains the cook and the speech bubble.
    rt::Rect arrange(bool beside);
    rt::Rect pointBigArrow(rt::Point tip, double degrees, rt::Point bob);
    void fadeOut(const char* name);

    Container* helper_ = nullptr;
    rt::Sprite* paper_ = nullptr;
};

} // namespace hollyfen
