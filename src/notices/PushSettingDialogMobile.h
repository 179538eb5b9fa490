#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Settings for notifications. A tick means on. The choice is stored when the window closes.
class PushSettingDialogMobile : public SingleDialog<PushSettingDialogMobile> {
public:
    void hide() override;

protected:
    std::string parseUIClass() const override { return "PushSettingDialogMobile"; }
    void created() override;
    void fill() override;

private:
    struct Switch {
        std::string kind; // name of the row and its picture; the key of its text is "push_" + kind
        bool on;
    };
    void showSwitches();

    std::vector<Switch> switches_; // the last switch is for all notifications
};

} // namespace hollyfen
