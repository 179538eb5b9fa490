#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Opens at the start of a timed level and shows how much time the player has. The countdown begins when the player presses
// "Start".
class StartLevelOnTime : public SingletonDialog<StartLevelOnTime> {
public:
    static inline bool onScreenLvOnTime = false; // true while the dialog waits for the player to press "Start"

    void showDialog();
    void hide() override;
    void destruct() override;

protected:
    std::string parseUIClass() const override { return "StartLevelTimeMobile"; }
    void fillLayout() override;
    void onHideCompleteHandler() override;

private:
    int timeLimitSeconds_ = 0;
};

} // namespace hollyfen
