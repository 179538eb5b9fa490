#pragma once

#include "runtime/anim/FrameClip.h"
#include "runtime/display/Sprite.h"
#include "runtime/display/Text.h"
#include "runtime/display/Touch.h"

#include <optional>
#include <string>
#include <vector>

namespace hollyfen {

class Map;

// The button of one level, named by its number. It is the stone alone: icon, number and stars lie in the map's layers, so that
// each kind is drawn in one go. Far from the screen it is released: in no layer and without parts, until `update` builds it
// again.
class MapLevel : public rt::Picture {
public:
    static constexpr const char* TRIGGERED = "triggered"; // a completed tap, only while it is enabled
    static constexpr double mobileScale = 0.7, numberSize = 16;

    MapLevel(Map& map, int level) : map_(map), level_(level) {}

    bool enabled = false; // the player has reached it; shows with the next `update`
    rt::SpritePtr shine;  // holds one of the map's beams of light; none until it is built while enabled

    int numberLevel() const { return level_; }
    const std::string& typeLevel() const { return type_; }
    bool updated() const { return icon_ != nullptr; }
    bool isCurrent() const;                                              // the next one to be won
    const rt::BitmapText* getTextField() const { return number_.get(); } // none while it is released

    void update(bool instant = false); // not `instant`: new stars pop in
    void clean();
    void updateTextures();
    void showShine(const std::shared_ptr<rt::FrameClip>& beam, double fadeSeconds);

protected:
    void created() override;

private:
    const char* iconName() const;
    void showIcon();
    void placeIcon();
    void showNumber();
    int countStars() const;
    void showStars(int count, bool instant);
    void showHelpMarker();
    void onTouch(rt::TouchEvent& event);

    Map& map_; // its owner
    int level_;
    std::string type_;
    bool tobrel_ = false; // has icons of its own

    rt::PicturePtr icon_, helpMarker_;
    std::shared_ptr<rt::BitmapText> number_;
    rt::SpritePtr stars_;
    std::optional<rt::Point> pressedAt_; // stage pixels
};

} // namespace hollyfen
