#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class SendOpenLocationRequestDialog : public UnbuiltDialog<SendOpenLocationRequestDialog> {};

} // namespace hollyfen
