#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/display/Text.h"

namespace hollyfen {

// The badge that shows the extra value of a piece: a leaf with a text such as "+3".
class ExtraValueCounter : public rt::Sprite {
public:
    int value() const { return value_; }
    void setValue(int value);

protected:
    void onCreated() override;

private:
    int value_ = 0;
    std::shared_ptr<rt::BitmapText> text_;
};

} // namespace hollyfen
