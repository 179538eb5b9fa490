#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// What both windows share that ask whether to leave the running level. The level stands still meanwhile; closing the window goes
// on with it, leaving hands over to the window of a lost level, or to the results when only time was left to play.
class LeaveLevelDialog : public Dialog {
public:
    static void hideAny(); // whichever of the two is up
    void show() override;  // not any more once the level is being harvested

protected:
    struct Names { // of the layout's children
        const char *title, *goOn, *leave;
    };
    virtual Names names() const = 0;
    virtual void reportLeaving();
    static bool isWon();

    void fill() override;
    void onCloseTriggeredHandler() override { goOn(); }
    void onHideCompleteHandler() override;

private:
    void goOn();
    void leave();
    void disarm();
};

} // namespace hollyfen
