#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class MailDialog : public UnbuiltDialog<MailDialog> {
public:
    void removeMailsByRequestId(int) {}
};

} // namespace hollyfen
