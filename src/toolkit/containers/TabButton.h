#pragma once

#include "toolkit/containers/DialogHeader.h"

namespace hollyfen {

// A tab with a label. It only dispatches touch events, which the tab's window must handle.
class TabButton : public DialogHeader {
public:
    using DialogHeader::DialogHeader;
};

} // namespace hollyfen
