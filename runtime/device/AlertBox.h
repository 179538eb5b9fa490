#pragma once

#include "runtime/display/Sprite.h"

#include <functional>
#include <string>
#include <vector>

namespace rt {

// A plain message over everything else, drawn by the game itself: so it never holds up a frame and looks the same on every
// desktop. It takes all touches until a button is pressed, and lays itself out anew when the screen has another size.
class AlertBox : public Sprite {
public:
    AlertBox(std::string title, std::string message, std::vector<std::string> buttons, std::function<void(int)> pressed);
    const std::vector<std::string>& buttons() const { return buttons_; }
    void press(int button); // it goes and tells

protected:
    void created() override;

private:
    void build();
    void onPress(TouchEvent& event);

    std::string title_, message_;
    std::vector<std::string> buttons_;
    std::function<void(int)> pressed_;
};

} // namespace rt
