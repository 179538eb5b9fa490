#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/display/Text.h"

namespace hollyfen {

// The badge that shows a cherry bomb's countdown. The sprite's position is the centre of the badge.
class CherryBombTimer : public rt::Sprite {
public:
    int value() const { return value_; }
    void setValue(int value); // the badge grows, shows the new value and shrinks again
    const std::string& text() const { return text_->text(); }
    void destroy() { dispose(); }

protected:
    void onCreated() override;

private:
    void showValue();

    int value_ = 0;
    // True once the countdown has been below 3. The text then keeps blinking, even if extra moves raise the countdown again.
    bool blinking_ = false;
    std::shared_ptr<rt::Text> text_;
};

} // namespace hollyfen
