#pragma once

#include "toolkit/buttons/Button.h"

namespace hollyfen {

// A row with a check box. When the player taps anywhere on the row, the row dispatches TRIGGERED. The row does not tick its box
// itself: a listener must call `setTicked`.
class CheckRow : public Button {
public:
    using Button::Button;
    explicit CheckRow(std::string_view layout) : Button(UIParser::parse(layout)) {}

    void setTicked(bool on) { getChild("tick").setVisible(on); }

protected:
    void parse(ParseRecordPtr record = {}) override {
        Button::parse(std::move(record));
        animated = overrideFrameLabel = false;
        wPadding = hPadding = 0; // do not react to touches beside the row, because the rows are close together
    }
};

} // namespace hollyfen
