#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// A task that rewards the player for inviting friends. The game server never sends such a task, so the map has no button for this
// task.
class ViralAction {
public:
    static ViralAction& instance();
    void setAction(const rt::Value& action);
    bool showActionButton() const { return inviteTask_.isRecord() && !inviteTask_["payed"].boolean(); }

private:
    rt::Value inviteTask_;
};

} // namespace hollyfen
