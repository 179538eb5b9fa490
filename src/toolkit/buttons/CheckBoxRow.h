#pragma once

#include "toolkit/buttons/Button.h"

namespace hollyfen {

// A row with a check box. A tap on the row dispatches TRIGGERED. A listener must then call `setTicked` to change the box.
class CheckBoxRow : public Button {
public:
    using Button::Button;
    explicit CheckBoxRow(std::string_view layout) : Button(UIParser::loadLayoutRecord(layout)) {}

    void setTicked(bool on) { getChild("tick").setVisible(on); }

protected:
    void buildFromLayout(LayoutRecordPtr record = {}) override {
        Button::buildFromLayout(std::move(record));
        movesWhenPressed = overrideFrameLabel = false;
        wPadding = hPadding = 0; // do not react to touches beside the row, because the rows are close together
    }
};

} // namespace hollyfen
