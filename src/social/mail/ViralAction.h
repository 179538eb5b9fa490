#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// A task that pays for bringing friends in. No answer of the server hands one over, so the map has no button for it.
class ViralAction {
public:
    static ViralAction& instance();
    void setAction(const rt::Value& action);
    bool showActionButton() const { return action_.isRecord() && !action_["payed"].boolean(); }

private:
    rt::Value action_;
};

} // namespace hollyfen
