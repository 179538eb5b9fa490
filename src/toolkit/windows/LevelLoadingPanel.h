#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"
#include "runtime/display/Text.h"

#include <functional>

namespace hollyfen {

// Covers the screen while the game is busy. The panel has two parts, which are shown independently of each other:
// - The loading screen covers the change to another screen. It slides in from the right, and later out to the left.
// - The spinner is shown while a request is running. It disappears after seven seconds, unless it is "immortal". It covers
//   everything except the loading screen.
class LevelLoadingPanel : public rt::Sprite {
public:
    static constexpr const char* WAS_HIDEN = "wasHiden";
    static constexpr const char* COMPLETE = "complete"; // event: the loading screen has slid in

    static inline bool onScreen = false;         // true from the call of `show` until the loading screen slides out
    static inline bool shownWithoutCook = false; // true while the spinner is shown
    static inline bool superImmortal = false;    // true if `hideWithoutCook()` must not hide the spinner
    static LevelLoadingPanel& getInstance();
    // Places the background pictures and the title for the current screen size. The main menu also uses this function, so that
    // its pictures do not move when the loading screen slides over them.
    static void placePictures(rt::Picture& landscape, rt::Picture& portrait, rt::Picture& title);
    // Scale and upper edge of the title, for a screen that is as large as the layout. The picture that is shown while the game
    // starts uses the same values, so that the title does not move when this picture fades into the main menu.
    struct TitlePlace {
        double scale, top;
    };
    static TitlePlace titlePlace();

    void setLoadingTextField(std::shared_ptr<rt::Text> text);
    void createContent(); // adds the background pictures and the title; does nothing after the first call
    // Shows the loading screen. When it has slid in, waits for `timeout` (in units of 1/30 s) and then calls `callback`. If the
    // loading screen is already shown, this function does nothing, and `callback` is never called.
    void show(std::function<void()> callback = {}, int timeout = 0, bool immediately = false);
    void hide();
    void hideNow();

    void showWithoutCook(bool immortal = false);
    void hideWithoutCook(bool discardSuperImmortal = false);
    void showSuperImmortalSpinner();
    void hideSuperImmortalSpinner();
    // For operations that the player must not interrupt or start twice, for example a purchase. `hold` shows the spinner and
    // disables the back key until `letGo` was called as often as `hold`. Until then, no other function can hide the spinner.
    void hold();
    void letGo();
    static bool isHeld() { return holders_ > 0; }

protected:
    void created() override;

private:
    void realHide();
    void slideOut();
    void leaveStage(); // removes the panel if neither the loading screen nor the spinner is shown
    void notifyLangReady();
    void layOut();
    void listenToResize(bool on);
    void moveOnTop();
    void onHideTimer();
    void clearHideTimer();
    void makeSpinner();
    void freeSpinner();
    void endWait();

    static inline int holders_ = 0;
    bool hiding_ = false;
    std::shared_ptr<rt::Tween> leaving_;
    std::shared_ptr<rt::Text> text_;
    std::string loading_;
    rt::SpritePtr screen_; // the loading screen
    rt::PicturePtr landscape_, portrait_, title_;
    std::shared_ptr<rt::Quad> shade_;
    rt::DisplayPtr spinner_;
    rt::TimerId autoHide_ = 0;
};

} // namespace hollyfen
