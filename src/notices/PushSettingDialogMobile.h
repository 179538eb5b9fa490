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

    std::vector<NotificationSwitch>
        notificationSwitches_; // one switch for each row; the last switch is for all notifications together
};

} // namespace hollyfen
