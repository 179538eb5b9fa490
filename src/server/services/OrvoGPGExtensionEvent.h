#pragma once

#include "runtime/data/Event.h"

namespace hollyfen {

// Not built yet.
class OrvoGPGExtensionEvent : public rt::Event {
public:
    static constexpr const char* ADVERTISING_ID_LOADED = "advertising_id_loaded"; // the id

    using rt::Event::Event;
};

} // namespace hollyfen
