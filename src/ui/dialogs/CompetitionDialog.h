#pragma once

#include "data/Value.h"
#include "ui/dialogs/UnbuiltDialog.h"

namespace hollyfen {

// Not built yet.
class CompetitionDialog : public UnbuiltDialog<CompetitionDialog> {
public:
    static void setParam(const rt::Value&) {}
};

} // namespace hollyfen
