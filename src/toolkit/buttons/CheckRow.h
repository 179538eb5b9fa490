#pragma once

#include "toolkit/buttons/Button.h"

namespace hollyfen {

// A line with a check box, which takes a tap anywhere on it. Its owner hears TRIGGERED and says whether it is ticked.
class CheckRow : public Button {
public:
    using Button::Button;
    explicit CheckRow(std::string_view layout) : Button(UIParser::parse(layout)) {}

    void setTicked(bool on) { getChild("tick").setVisible(on); }

protected:
    void parse(ParseRecordPtr record = {}) override {
        Button::parse(std::move(record));
        animated = overrideFrameLabel = false;
        wPadding = hPadding = 0; // rows stand close together
    }
};

} // namespace hollyfen
