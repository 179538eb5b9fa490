#pragma once

#include "toolkit/buttons/ButtonAnim.h"

namespace hollyfen {

class ButtonWithPrice : public ButtonAnim {
public:
    using ButtonAnim::ButtonAnim;
    // The text that shows the price. If the layout has no separate text for the price, this is the button's label.
    rt::Weak<rt::Text> price_txt;

    std::string price() const { return price_txt ? price_txt->text() : std::string(); }
    void setPrice(const std::string& text) { // an empty text hides the price
        if (!price_txt) return;
        if (text != price()) cancelPress();
        price_txt->setText(text);
        price_txt->setVisible(!text.empty());
    }

protected:
    void buildFromLayout(LayoutRecordPtr record = {}) override {
        ButtonAnim::buildFromLayout(std::move(record));
        price_txt = hasChild("price_txt") ? findChild<rt::Text>("price_txt") : labelField.get();
    }
};

} // namespace hollyfen
