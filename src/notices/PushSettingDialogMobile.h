#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// A window in which the player switches the different kinds of notifications on and off. The settings are stored when the window
// closes.
class PushSettingDialogMobile : public SingletonDialog<PushSettingDialogMobile> {
public:
    void hide() override;

protected:
    std::string parseUIClass() const override { return "PushSettingDialogMobile"; }
    void onCreated() override;
    void fillLayout() override;

private:
    struct NotificationSwitch {
        std::string kind; // the kind of notification, for example "lives"; also the name of the row that shows this switch
        bool isOn;
    };
    void updateNotificationSwitches();

    // One switch for each row. The last switch is for all notifications together.
    std::vector<NotificationSwitch> notificationSwitches_;
};

} // namespace hollyfen
