#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"
#include "runtime/display/Text.h"

#include <functional>

namespace hollyfen {

// Covers the screen while the game is busy: with the loading screen between two screens, or with a spinner during a request.
class LevelLoadingPanel : public rt::Sprite {
public:
    static constexpr const char* WAS_HIDEN = "wasHiden";
    static constexpr const char* WAS_SHOWN = "complete"; // event: the loading screen has slid in

    static inline bool onScreen = false;         // true from the call of `show` until the loading screen slides out
    static inline bool shownWithoutCook = false; // true while the spinner (a turning wait symbol) is shown
    static inline bool superImmortal = false;    // true if `hideWithoutCook()` must not hide the spinner
    static LevelLoadingPanel& getInstance();
    // Places the background and the title. The main menu also calls this function, so that both screens look the same.
    static void placePictures(rt::Picture& landscape, rt::Picture& portrait, rt::Picture& title);
    // Scale and upper edge of the title in the layout. The startup screen also uses these values, so that both titles match.
    struct TitlePlace {
        double scale, top;
    };
    static TitlePlace titlePlace();

    void setLoadingTextField(std::shared_ptr<rt::Text> text);
    void createContent(); // adds the background pictures and the title; does nothing after the first call
    // Shows the loading screen, waits for `timeout` (in units of 1/30 s) and calls `callback`. Does nothing if the loading screen
    // is already shown.
    void show(std::function<void()> callback = {}, int timeout = 0, bool immediately = false);
    void hide();
    void hideNow();

    void showWithoutCook(bool immortal = false); // the spinner disappears after seven seconds, unless `immortal` is true
    void hideWithoutCook(bool discardSuperImmortal = false);
    void showSuperImmortalSpinner();
    void hideSuperImmortalSpinner();
    // Shows the spinner and disables the back key, for example during a purchase. Each `holdSpinner` needs a `releaseSpinner`.
    void holdSpinner();
    void releaseSpinner();
    static bool isSpinnerHeld() { return spinnerHolderCount_ > 0; }

protected:
    void onCreated() override;

private:
    void startHiding();
    void slideOut();
    void leaveStageIfUnused(); // removes the panel if neither the loading screen nor the spinner is shown
    void notifyLangReady();
    void layOut();
    void listenToResize(bool on);
    void moveOnTop();
    void onHideTimer();
    void clearHideTimer();
    void createSpinner();
    void destroySpinner();
    void destroySpinnerAndUpdateMap();

    static inline int spinnerHolderCount_ = 0;
    bool isHiding_ = false;
    std::shared_ptr<rt::Tween> slideOutTween_;
    std::shared_ptr<rt::Text> loadingTextField_;
    std::string loadingText_;
    rt::SpritePtr loadingScreen_;
    rt::PicturePtr landscape_, portrait_, title_;
    std::shared_ptr<rt::Quad> shade_;
    rt::DisplayPtr spinner_;
    rt::TimerId hideTimer_ = 0;
};

} // namespace hollyfen
