#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class MailDialog : public UnbuiltDialog<MailDialog> {
public:
    static constexpr const char* CHANGE = "change"; // the mail is not what it was
    static void removeMailsByRequestId(int) {}
};

} // namespace hollyfen
