#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/display/Text.h"

namespace hollyfen {

// The badge with a cherry bomb's countdown, around its origin. It shows nothing until its value first changes.
class CherryBombTimer : public rt::Sprite {
public:
    int value() const { return value_; }
    void setValue(int value); // the digits change at the height of a pulse
    const std::string& text() const { return text_->text(); }
    void destroy() { dispose(); }

protected:
    void created() override;

private:
    void showValue();

    int value_ = 0;
    bool blinking_ = false; // once it has begun it goes on, also after moves were bought
    std::shared_ptr<rt::Text> text_;
};

} // namespace hollyfen
