#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"
#include "runtime/display/Text.h"

#include <functional>

namespace hollyfen {

// Covers the screen while the game is busy. The panel has two parts, which are independent of each other:
// - The loading screen covers the game while it switches between two screens. `show` lets it slide in, `hide` lets it slide out.
// - The spinner (a rotating wait symbol) blocks all touches during a request. `showWithoutCook` shows the spinner without the
//   loading screen, and `hideWithoutCook` hides it.
//
// How long the spinner is shown:
// - normal spinner: until hideWithoutCook() is called, but at most seven seconds
// - SpinnerTimeout::None: until hideWithoutCook() is called
// - `superImmortal` spinner: until hideSuperImmortalSpinner() is called
// - after keepSpinnerVisible(): until allowSpinnerToHide() was called the same number of times
class LevelLoadingPanel : public rt::Sprite {
public:
    static constexpr const char* WAS_HIDEN = "wasHiden";
    static constexpr const char* WAS_SHOWN = "complete"; // event: the loading screen has slid in

    static inline bool onScreen = false;         // true from the call of `show` until the loading screen slides out
    static inline bool shownWithoutCook = false; // true while the spinner is shown
    static bool isSpinnerShown() { return shownWithoutCook; }
    static inline bool superImmortal = false; // true between showSuperImmortalSpinner() and hideSuperImmortalSpinner()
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
    enum class Entrance { Slide, Immediate };
    // Shows the loading screen and calls `callback` when it covers the game. `timeout` (in units of 1/30 s) delays this call.
    // Does nothing if the loading screen is already shown.
    void show(std::function<void()> callback = {}, int timeout = 0, Entrance entrance = Entrance::Slide);
    void hide();
    void hideNow(); // the same as `hide`, but without a log line

    enum class SpinnerTimeout { SevenSeconds, None };
    enum SuperImmortalAction { keepSuperImmortalSpinner, discardSuperImmortal };
    void showWithoutCook(SpinnerTimeout timeout = SpinnerTimeout::SevenSeconds);
    void hideWithoutCook(SuperImmortalAction action = keepSuperImmortalSpinner);
    void showSuperImmortalSpinner();
    void hideSuperImmortalSpinner();
    // Shows the spinner and disables the back key. Each call needs a later call of `allowSpinnerToHide`.
    void keepSpinnerVisible();
    void allowSpinnerToHide();
    static bool isSpinnerKeptVisible() { return spinnerRequestCount_ > 0; }

protected:
    void onCreated() override;

private:
    static void setSpinnerShown(bool isShown) { shownWithoutCook = isShown; } // only changes the value of isSpinnerShown()
    void fillLoadingScreen();
    void slideIn(Entrance entrance, std::function<void()> atEnd);
    void onLoadingScreenShown(const std::function<void()>& callback, int delayFrames);
    void startHiding();
    void allowDialogsAgain();
    void slideOut();
    bool isLoadingScreenShown() const { return onScreen && !isHiding_; } // false as soon as it slides out
    void removeFromStageIfUnused(); // removes the panel if neither the loading screen nor the spinner is shown
    void onLangReady();
    void layOut();
    void listenToResize();
    void stopListeningToResize();
    void moveOnTop();
    void startHideTimer();
    void onHideTimer();
    static void forgetAllRequests();
    void showSpinner(SpinnerTimeout timeout);
    void hideSpinner();
    void clearHideTimer();
    void createSpinner();
    void destroySpinner();
    void destroySpinnerUnlessShownAgain();

    static inline int spinnerRequestCount_ = 0;
    bool isHiding_ = false; // true while the loading screen slides out
    std::shared_ptr<rt::Tween> slideOutTween_;
    std::shared_ptr<rt::Text> loadingTextField_;
    std::string loadingText_;
    rt::SpritePtr loadingScreen_;
    rt::PicturePtr landscape_, portrait_, title_;
    std::shared_ptr<rt::Quad> shade_;
    rt::DisplayObjectPtr spinner_;
    rt::TimerId hideTimer_ = 0;
};

} // namespace hollyfen
