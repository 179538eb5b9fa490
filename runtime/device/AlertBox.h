#pragma once

#include "runtime/display/Sprite.h"

#include <functional>
#include <string>
#include <vector>

namespace rt {

// A message box on top of everything else on the stage. Unlike a message box of the system, it does not block the game.
class AlertBox : public Sprite {
public:
    AlertBox(std::string title, std::string message, std::vector<std::string> buttons, std::function<void(int)> pressed);
    const std::vector<std::string>& buttons() const { return buttons_; }
    void pressButton(int button); // closes the box, then calls `pressed`

protected:
    void onCreated() override;

private:
    void buildContents();
    void onPress(TouchEvent& event);

    std::string title_, message_;
    std::vector<std::string> buttons_;
    std::function<void(int)> onButtonPressed_;
};

} // namespace rt
