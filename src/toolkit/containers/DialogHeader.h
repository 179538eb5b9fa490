#pragma once

#include "runtime/display/Text.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// The header of a window: a background picture with a label.
class DialogHeader : public Container {
public:
    using Container::Container;
    rt::Weak<rt::Text> txt;
    std::string label() const { return txt ? txt->text() : std::string(); }
    void setLabel(const std::string& text) { // an empty text hides the label
        if (!txt) return;
        txt->setText(text);
        txt->setVisible(!text.empty());
    }

protected:
    void parse(LayoutRecordPtr record = {}) override {
        Container::parse(std::move(record));
        txt = child<rt::Text>("txt");
    }
};

} // namespace hollyfen
