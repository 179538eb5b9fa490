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

// The button of one level on the map. This object is only the button's background.
// The icon, the number and the stars are in separate layers of the map, because each layer can be drawn in one draw call.
class MapLevel : public rt::Picture {
public:
    static constexpr const char* TRIGGERED = "triggered"; // event: the player has tapped an enabled button
    static constexpr double mobileScale = 0.7, numberFontSize = 16;

    MapLevel(Map& map, int level) : map_(map), level_(level) {}

    bool enabled = false; // true if the player has reached the level; after a change, update() must be called
    // Container for a beam of light. Null while the level is far from the screen, or if the player has not reached the level.
    rt::SpritePtr shineContainer;

    int numberLevel() const { return level_; }
    const std::string& typeLevel() const { return type_; }
    bool hasIcon() const { return icon_ != nullptr; }
    bool isCurrent() const; // true if this is the level that the player must win next
    const rt::BitmapText* getTextField() const { return numberText_.get(); } // null while the level is far from the screen

    // Creates or updates all parts of the button. `instant`: true to show new stars without an animation.
    void update(bool instant = false);
    void removeFromMap(); // removes the button and all its parts from the map; called when the level is far from the screen
    void updateTextures();
    void showShine(const std::shared_ptr<rt::FrameClip>& beam, double fadeSeconds);

protected:
    void onCreated() override;

private:
    void createShineContainer();
    void showBackground();
    const char* iconName() const;
    void showIcon();
    void placeIcon();
    void showNumber();
    int countStars() const;
    void placeStars(int count);
    void showStars(int count, bool instant);
    void showFriendHelpIcon();
    void onTouch(rt::TouchEvent& event);

    Map& map_; // owns this button
    int level_;
    std::string type_;
    // True if the button shows the icon for hard levels instead of the icon for the level's type. Boss levels ignore this flag.
    bool hasHardLevelIcon_ = false;

    rt::PicturePtr icon_, friendHelpIcon_;
    std::shared_ptr<rt::BitmapText> numberText_;
    rt::SpritePtr stars_;
    std::optional<rt::Point> pressPoint_; // point at which the touch began, in stage pixels; empty: the button is not pressed
};

} // namespace hollyfen
