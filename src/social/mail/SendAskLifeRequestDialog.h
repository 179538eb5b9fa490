#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class SendAskLifeRequestDialog : public UnbuiltDialog<SendAskLifeRequestDialog> {};

} // namespace hollyfen
