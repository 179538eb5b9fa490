#pragma once

#include "runtime/data/Value.h"
#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class CompetitionDialog : public UnbuiltDialog<CompetitionDialog> {
public:
    static void setParam(const rt::Value&) {}
};

} // namespace hollyfen
