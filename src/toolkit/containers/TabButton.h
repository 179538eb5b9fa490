#pragma once

#include "toolkit/containers/DialogHeader.h"

namespace hollyfen {

// A tab with a label. Unlike a Button, it only dispatches touch events. The window that contains the tab must listen to them.
class TabButton : public DialogHeader {
public:
    using DialogHeader::DialogHeader;
};

} // namespace hollyfen
