#pragma once

#include "toolkit/containers/DialogHeader.h"

namespace hollyfen {

// The plate of a tab. It has a label like a header, and the screen that owns it listens to its touches.
class TabButton : public DialogHeader {
public:
    using DialogHeader::DialogHeader;
};

} // namespace hollyfen
