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

// The map's button for one level. Its name is the level's number. This object is only the button's background: its icon, number
// and stars are in separate layers of the map, so that each kind is drawn in one batch. While the button is far from the screen
// it is released, which means that it is in no layer and has no parts. `update` builds it again.
class MapLevel : public rt::Picture {
public:
    static constexpr const char* TRIGGERED = "triggered"; // a completed tap on an enabled button
    static constexpr double mobileScale = 0.7, numberSize = 16;

    MapLevel(Map& map, int level) : map_(map), level_(level) {}

    bool enabled = false; // true if the player has reached the level; call `update` after changing this
    rt::SpritePtr shine;  // holder for a beam of light; null until `update` is called on an enabled button

    int numberLevel() const { return level_; }
    const std::string& typeLevel() const { return type_; }
    bool updated() const { return icon_ != nullptr; }
    bool isCurrent() const;                                              // true if this is the next level to win
    const rt::BitmapText* getTextField() const { return number_.get(); } // null while the button is released

    void update(bool instant = false); // `instant`: new stars appear without animation
    void clean();                      // releases the button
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

    Map& map_; // owns this button
    int level_;
    std::string type_;
    bool tobrel_ = false; // true: the level has special icons

    rt::PicturePtr icon_, helpMarker_;
    std::shared_ptr<rt::BitmapText> number_;
    rt::SpritePtr stars_;
    std::optional<rt::Point> pressedAt_; // where the touch began, in stage pixels; empty: not pressed
};

} // namespace hollyfen
