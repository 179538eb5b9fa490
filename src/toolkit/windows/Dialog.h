#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "toolkit/containers/Container.h"

#include <functional>
#include <vector>

namespace hollyfen {

class MagicRays;

// A modal window. src/toolkit/README.md explains how to write one. All windows go through one queue: the first window in the
// queue is on screen, and the next one appears half a second after the first one has closed. A window is shown only once. It is
// destroyed when it has closed, which also cancels its timers, tweens and requests. Creating a window freezes the scene below it,
// and closing the window unfreezes the scene.
class Dialog : public Container {
public:
    // WAITING: `show` was called, but the window is not on screen yet.
    enum State { CREATED, WAITING, SHOWING, SHOWED, HIDING, HIDDEN };
    using List = std::vector<std::shared_ptr<Dialog>>;
    static constexpr const char* WAS_SHOWN = "WAS_SHOWN";         // event: the window has slid in, or was rebuilt
    static constexpr const char* GIZMO = "gizmo";                 // the child that marks the window's bounds
    static constexpr double SHOW_TIME = 0.666, HIDE_TIME = 0.666; // duration in seconds
    static constexpr double SHOW_DELAY = 0.5;                     // seconds before a window appears
    static constexpr double SHADE_ALPHA = 0.6;

    // Shared by all windows. Any call to a window can change these lists, so iterate over a copy.
    static const List& queue() { return queue_; }
    static const List& createdDialogs() { return createdDialogs_; } // windows on screen, including pop-ups
    static Dialog* current() { return current_.get(); }             // the active window, not a pop-up; null while it closes
    static Dialog* popup() { return popup_.get(); }                 // the topmost pop-up; null: none
    static bool hasAnyDialog();                                     // true if any window is on screen
    static bool holdsScreen() { return !queue_.empty() || popup_; } // true if a window is on screen or in the queue
    static const rt::SpritePtr& layer();                            // contains all windows and the shade behind them
    static void resizeLayer();
    static rt::Clock& tweenClock(); // runs the tweens of the shade
    static void cleanAll();         // removes the shade from the screen
    static void clearQueue();       // removes all windows from the queue and destroys those that are waiting
    static void hideAll();

    using Container::Container;
    ~Dialog() override;

    State currentState() const { return state_; }
    virtual bool onScreen() const { return state_ == SHOWING || state_ == SHOWED; }
    bool showing() const { return state_ == SHOWING; } // true while the window slides in
    bool hiding() const { return state_ == HIDING; }   // true while the window slides out
    bool closed() const { return state_ >= HIDING; }   // true as soon as the window starts to close; it cannot be shown again
    std::function<void()> onHideComplete;              // called once, after the slide-out

    virtual void show();                                 // the queue calls it again when it is the window's turn
    virtual void showShifted();                          // puts the window second in the queue instead of last
    virtual void hide();                                 // does nothing while another window is first in the queue
    void hideForced();                                   // destroys the window if it is not on screen yet
    virtual void onBack() { onCloseTriggeredHandler(); } // called when the player presses the back key
    virtual void refresh() {}                            // called when a pop-up above this window has closed
    void recreate();                                     // rebuilds the window from its layout and fills it again
    void destruct() override;                            // not called by a rebuild

    virtual rt::Rect dialogBounds() const { return dialogBounds_; }
    virtual void disableUnfreeze() { unfreezes_ = false; } // the scene stays frozen after this window has closed
    virtual void enableUnfreeze() { unfreezes_ = true; }

protected:
    // Writes the window's data into a new layout and connects the buttons. Called when the window is first asked to show, and
    // after each rebuild.
    virtual void fill() {}

    void created() override;
    virtual void initBounds();
    // If the player leaves the screen before the window has appeared, the window is destroyed. Return false for messages that the
    // player must see in any case: they appear on the next screen that is neither a level nor the mini-game.
    virtual bool leavesWithScreen() const { return true; }
    // While this function returns false, other windows appear first. It is called again every three seconds.
    virtual bool canShowOnScreen() const { return true; }
    virtual bool alwaysNext() const { return false; } // true if `show` acts like `showShifted`
    virtual void beforeShow() {}                      // called when the window appears, and after each rebuild on screen
    virtual void onShow();                            // called once, when the window appears
    virtual void onShowCompleteHandler();             // called once, after the slide-in
    virtual void onHideCompleteHandler();             // called once, after the slide-out; the base's version destroys the window
    virtual void onCloseTriggeredHandler();
    virtual void onResize();
    virtual void setStartDefaultPosAndTween();
    virtual void showShadow(bool onTop = true);
    virtual void addTweedShadowHide();
    virtual void addMagicRays(); // adds light rays behind the window's content, on HD devices only

    // The steps of `show` and `hide`, for windows that appear and close in their own way.
    enum class Place { Last, Second };
    bool beginWaiting();        // false if the window is already closed
    bool takeTurn(Place place); // false if the window has to wait in the queue
    void appear();              // adds the window above the shade and starts its slide
    void slideOut(double y, double seconds, rt::Ease ease);
    void slide(double y, double seconds, rt::Ease ease, std::function<void()> atEnd); // replaces a running slide
    static rt::Point centredPlace(const rt::Rect& bounds); // position at which the window is centred on the screen
    static rt::Quad& shade();                              // created on first use and shared by all windows
    std::string className() const;                         // for example "ShopDialogMobile"

    rt::Rect dialogBounds_;
    rt::Weak<rt::DisplayObject> buttonClose_;
    std::shared_ptr<MagicRays> magicRays_;

private:
    friend class BasePopUp; // appears without the queue

    static void sizeShadeForShowing();
    static void putShadeBelow(rt::DisplayObject& window);
    template <class Kind>
    static Kind* highest() { // returns the topmost window of this class; null: none
        const auto& all = layer()->childList();
        for (auto window = all.rbegin(); window != all.rend(); ++window)
            if (Kind* const found = dynamic_cast<Kind*>(window->get())) return found;
        return nullptr;
    }
    static void addManualToCreatedDialogs(Dialog& dialog);
    static void removeManualFromCreatedDialogs(const Dialog& dialog);
    static void thawWhenNoneIsLeft();

    void initDialog();               // finds the close button
    bool isForAnotherScreen() const; // true if the screen was rotated or left after the window was built
    void onScreenLeft();
    bool hasAppeared() const { return state_ == SHOWING || state_ == SHOWED; }
    void showLater(Place place);
    void tryToShow(Place place);
    void comeOnScreen();
    void listenToResize();
    void comeToRest();
    void stopSlide();
    virtual void endHide();
    void passShadeOn();
    void showNextInQueue();
    void stepAside(); // leaves the queue, so that other windows can appear
    void leave();     // removes the window from the queue, the lists and the screen

    static inline List queue_, createdDialogs_;
    static inline rt::Weak<Dialog> current_, popup_;
    State state_ = CREATED;
    bool unfreezes_ = true;
    bool outlivedScreen_ = false; // true if the player has left the screen for which the window was built
    std::shared_ptr<rt::Tween> slide_;
};

} // namespace hollyfen
