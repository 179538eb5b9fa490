#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"
#include "runtime/display/Text.h"

#include <functional>

namespace hollyfen {

// Covers the screen while the game is busy, in one of two ways. The loading screen slides in from the right and out to the left,
// and the next screen is built behind it. The spinner lies over whatever is there while a request runs, but for the loading
// screen; a plain one leaves by itself. Neither changes anything about the other.
class LevelLoadingPanel : public rt::Sprite {
public:
    static constexpr const char* WAS_HIDEN = "wasHiden";
    static constexpr const char* COMPLETE = "complete"; // one tick after the loading screen has come to rest

    static inline bool onScreen = false;         // the loading screen; clears a little before it has left
    static inline bool shownWithoutCook = false; // the spinner
    static inline bool superImmortal = false;    // only its own hide takes the spinner away
    static LevelLoadingPanel& getInstance();
    // For the present screen. The menu places its own in the same way, so that one passes into the other.
    static void placePictures(rt::Picture& landscape, rt::Picture& portrait, rt::Picture& title);
    // Of the title, where the screen is as large as its layout. The first loading screen has it there too: it stands still while
    // that one fades into the menu.
    struct TitlePlace {
        double scale, top;
    };
    static TitlePlace titlePlace();

    void setLoadingTextField(std::shared_ptr<rt::Text> text);
    void createContent(); // backgrounds and title, once
    // The callback comes when it covers the screen, and `timeout` ticks later when that is above 0; not at all when it covers it
    // already.
    void show(std::function<void()> callback = {}, int timeout = 0, bool immediately = false);
    void hide();
    void hideNow();

    void showWithoutCook(bool immortal = false);
    void hideWithoutCook(bool discardSuperImmortal = false);
    void showSuperImmortalSpinner();
    void hideSuperImmortalSpinner();
    // For what must not be left or done twice: until each of its holders has let go the spinner stays, whoever else hides it, and
    // the back key does nothing.
    void hold();
    void letGo();
    static bool isHeld() { return holders_ > 0; }

protected:
    void created() override;

private:
    void realHide();
    void slideOut();
    void leaveStage(); // once both have gone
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
    rt::SpritePtr screen_; // slides
    rt::PicturePtr landscape_, portrait_, title_;
    std::shared_ptr<rt::Quad> shade_;
    rt::DisplayPtr spinner_;
    rt::TimerId autoHide_ = 0;
};

} // namespace hollyfen
