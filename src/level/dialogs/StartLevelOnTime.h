#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Shown at the start of a timed level. The countdown does not run until the player presses "Start". The dialog cannot be closed
// in another way.
class StartLevelOnTime : public SingleDialog<StartLevelOnTime> {
public:
    static inline bool onScreenLvOnTime = false; // true while the dialog waits for the player's tap

    void showDialog();
    void hide() override;
    void destruct() override;

protected:
    std::string parseUIClass() const override { return "StartLevelTimeMobile"; }
    void fill() override;
    void onHideCompleteHandler() override;

private:
    int seconds_ = 0;
};

} // namespace hollyfen
