#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Which notifications may call the player back. A tick means on; the choice is stored when it closes.
class PushSettingDialogMobile : public SingleDialog<PushSettingDialogMobile> {
public:
    void hide() override;

protected:
    std::string parseUIClass() const override { return "PushSettingDialogMobile"; }
    void created() override;
    void fill() override;

private:
    struct Switch {
        std::string kind; // the name of its row, of its picture and, behind "push_", of its text
        bool on;
    };
    void showSwitches();

    std::vector<Switch> switches_; // the last is for all
};

} // namespace hollyfen
