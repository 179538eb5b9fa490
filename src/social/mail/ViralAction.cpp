#include "social/mail/ViralAction.h"

#include "map/MainPanel.h"

namespace hollyfen {

ViralAction& ViralAction::instance() {
    static ViralAction action;
    return action;
}

void ViralAction::setAction(const rt::Value& action) {
    inviteTask_ = action;
    if (MainPanel::instance) MainPanel::instance->checkViralAction();
}

} // namespace hollyfen
