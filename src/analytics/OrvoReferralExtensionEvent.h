#pragma once

#include "runtime/data/Event.h"

namespace hollyfen {

// Events from the device's install referrer module. Their `data` is a text.
class OrvoReferralExtensionEvent : public rt::Event {
public:
    static constexpr const char* DEBUG_LOG = "logging";
    static constexpr const char* all[] = {DEBUG_LOG};

    using rt::Event::Event;
};

} // namespace hollyfen
