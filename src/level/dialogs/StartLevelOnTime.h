#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Opens a timed level: its clock stands until the player has pressed "Start", the only way on.
class StartLevelOnTime : public SingleDialog<StartLevelOnTime> {
public:
    static inline bool onScreenLvOnTime = false; // waits for the player's tap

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
