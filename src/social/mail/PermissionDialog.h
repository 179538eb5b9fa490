#pragma once

#include "toolkit/windows/Dialog.h"

#include <array>

namespace hollyfen {

// Explains why the game needs a certain permission on Facebook, and requests the permission if the player presses "Accept".
class PermissionDialog : public Dialog {
protected:
    struct RequestedPermission {
        const char* permission;
        const char* nameOnServer;
        const char *title, *requestText;              // text keys
        std::array<const char*, 3> permissionReasons; // text keys
    };
    virtual RequestedPermission requestedPermission() const = 0;

    std::string parseUIClass() const override { return "PermissionDialog"; }
    void fillLayout() override;

private:
    void onAccept();
    void onAnswer();

    bool isWaitingForFacebook_ = false;
};

} // namespace hollyfen
