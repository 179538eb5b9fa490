#pragma once

#include "runtime/display/Text.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// The header of a window: a background picture with a label.
class DialogHeader : public Container {
public:
    using Container::Container;
    rt::Weak<rt::Text> labelField;
    std::string label() const { return labelField ? labelField->text() : std::string(); }
    void setLabel(const std::string& text) { // an empty text hides the label
        if (!labelField) return;
        labelField->setText(text);
        labelField->setVisible(!text.empty());
    }

protected:
    void buildFromLayout(LayoutRecordPtr record = {}) override {
        Container::buildFromLayout(std::move(record));
        labelField = findChild<rt::Text>("txt");
    }
};

} // namespace hollyfen
