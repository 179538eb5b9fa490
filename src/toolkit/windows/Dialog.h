#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "toolkit/containers/Container.h"

#include <functional>
#include <vector>

namespace hollyfen {

class MagicRays;

// A modal window, see src/toolkit/README.md. Windows appear one after the other. Each object is shown only once, because a closed
// window is destroyed.
class Dialog : public Container {
public:
    // The states of a window, in the order in which it passes through them:
    // - CREATED: `show` has not been called
    // - WAITING_TO_SHOW: `show` was called, but the window is not on the screen yet
    // - SHOWING: the window slides in
    // - SHOWED: the window is open
    // - HIDING: the window slides out
    // - HIDDEN: the window has closed and is being destroyed
    enum State { CREATED, WAITING_TO_SHOW, SHOWING, SHOWED, HIDING, HIDDEN };
    using DialogList = std::vector<std::shared_ptr<Dialog>>;
    static constexpr const char* WAS_SHOWN = "WAS_SHOWN";         // event: the window has appeared or was rebuilt
    static constexpr const char* GIZMO = "gizmo";                 // name of the child that marks the window's bounds
    static constexpr double SHOW_TIME = 0.666, HIDE_TIME = 0.666; // seconds for sliding in and out
    static constexpr double SHOW_DELAY = 0.5;                     // seconds between the call of `show` and the start of the slide
    static constexpr double SHADE_ALPHA = 0.6;

    // The following functions concern all windows. Any call to a window can change the lists `queue()` and `createdDialogs()`, so
    // iterate over a copy.
    static const DialogList& queue() { return queue_; }
    static const DialogList& createdDialogs() { return createdDialogs_; } // all windows on the screen, including pop-ups
    static Dialog* currentWindow() { return currentWindow_.get(); }       // the topmost window that is not a pop-up; null: none
    static Dialog* topmostPopup() { return topmostPopup_.get(); }         // the topmost pop-up; null: none
    static bool hasAnyDialog();                                           // true if any window is on the screen
    static bool isAnyOpenOrQueued() { return !queue_.empty() || topmostPopup_; }
    static const rt::SpritePtr& layer(); // contains all windows, and the dark shade behind the topmost window
    static void resizeLayer();
    static rt::Clock& tweenClock(); // runs the tweens of the shade
    static void cleanAll();         // removes the dark shade behind the topmost window
    // Empties the queue and destroys the windows that were waiting in it. Windows that are already on the screen stay open.
    static void clearQueue();
    static void hideAll();

    using Container::Container; // a new window freezes the map, even before it is shown
    ~Dialog() override;

    State currentState() const { return state_; }
    virtual bool onScreen() const { return state_ == SHOWING || state_ == SHOWED; }
    bool isSlidingIn() const { return state_ == SHOWING; }      // true while the window slides in
    bool isSlidingOut() const { return state_ == HIDING; }      // true while the window slides out
    bool isClosingOrClosed() const { return state_ >= HIDING; } // true as soon as the window starts to close
    std::function<void()> onHideComplete;                       // called once, when the window has closed

    virtual void show();        // adds the window to the queue; the queue calls this function again when the window can appear
    virtual void showShifted(); // like `show`, but puts the window at the second place in the queue
    virtual void hide();        // closes the window; does nothing while another window is first in the queue
    void hideForced();          // closes the window; if it has not appeared yet, destroys it immediately
    virtual void onBack() { onCloseTriggeredHandler(); } // called when the player presses the back key
    virtual void refresh() {}                            // called when a pop-up in front of this window has closed
    void rebuildWindow();                                // builds the window again from its layout and calls `fillLayout`
    void destruct() override;                            // destroys the window; not called by `rebuildWindow`

    virtual rt::Rect dialogBounds() const { return dialogBounds_; }
    virtual void disableUnfreeze() { unfreezesMap_ = false; } // the map stays frozen after this window has closed
    virtual void enableUnfreeze() { unfreezesMap_ = true; }

protected:
    // Writes the window's texts and connects the buttons. Called after the first call of `show`, and again whenever the window
    // was rebuilt.
    virtual void fillLayout() {}

    void onCreated() override;
    virtual void initBounds();
    // True: a window that has not appeared yet is destroyed when the player leaves the screen. Return false for messages that the
    // player must see.
    virtual bool closesWithScreen() const { return true; }
    // While this function returns false, the window does not appear, and other windows are shown first. The function is called
    // every three seconds until it returns true.
    virtual bool canShowOnScreen() const { return true; }
    virtual bool isAlwaysNextInQueue() const { return false; } // true: `show` puts the window at the second place in the queue
    virtual void beforeShow() {}          // called when the window appears, and whenever it was rebuilt while it was open
    virtual void onShow();                // called once, when the window starts to slide in
    virtual void onShowCompleteHandler(); // called once, when the window has slid in
    // Called once, when the window has slid out. Dialog::onHideCompleteHandler() destroys the window.
    virtual void onHideCompleteHandler();
    virtual void onCloseTriggeredHandler();
    virtual void onResize();
    virtual void setStartDefaultPosAndTween();
    virtual void showShadow();         // fades in the shade (the dark area behind the topmost window)
    virtual void addTweedShadowHide(); // fades out the shade
    virtual void addMagicRays();       // adds light rays behind the window's content, if Dim::HD is true

    // The steps of `show` and `hide`. Subclasses that appear or close in their own way can call them one by one.
    enum class QueuePlace { Last, Second };
    bool prepareToShow(); // returns false if the window is already closed
    // Returns false if the window has to wait in the queue. The second call returns true, because it is then the window's turn.
    bool enterQueue(QueuePlace place);
    void appear(); // darkens the screen behind the window and lets the window slide in
    void slideOut(double y, double seconds, rt::Ease ease);
    void slide(double y, double seconds, rt::Ease ease, std::function<void()> atEnd); // stops a previous slide
    static rt::Point centredPosition(const rt::Rect& bounds); // returns the position that centres a window
    static rt::Quad& shade();                                 // the dark area behind the topmost window
    std::string className() const;                            // returns for example "ShopDialog"

    rt::Rect dialogBounds_;
    rt::Weak<rt::DisplayObject> buttonClose_;
    std::shared_ptr<MagicRays> magicRays_;

private:
    // Pop-ups do not wait in `queue_`. So BasePopUp itself shows and closes them, and needs some private members for this.
    friend class BasePopUp;

    static void enlargeShade();
    static void putShadeBelow(rt::DisplayObject& window);
    static void placeShade(); // puts the shade behind the topmost window, or removes the shade if no window is left
    template <class Kind>
    static Kind* topmostWindow() { // returns the topmost window of the class `Kind`; null: none
        const auto& all = layer()->childList();
        for (auto window = all.rbegin(); window != all.rend(); ++window)
            if (Kind* const found = dynamic_cast<Kind*>(window->get())) return found;
        return nullptr;
    }
    // These functions update the list `createdDialogs()`.
    static void addManualToCreatedDialogs(Dialog& dialog);
    static void removeManualFromCreatedDialogs(const Dialog& dialog);
    static void unfreezeIfNoWindowIsLeft();
    static void closeQueuedWindows();

    void initDialog(); // finds the close button
    // True if the window must be rebuilt, because the screen was rotated or the player has gone to another part of the game.
    bool needsRebuild() const;
    void onScreenClosed();
    bool hasAppeared() const { return state_ == SHOWING || state_ == SHOWED; }
    void fillNewWindow();
    void showLater(QueuePlace place);
    void tryToShow(QueuePlace place);
    void tryToShowLater(QueuePlace place, double milliseconds);
    bool canAppearOnCurrentScreen() const;
    void openNow(); // lets the window slide in and tells the game about it
    void startSlidingIn() { setStartDefaultPosAndTween(); }
    void moveToMiddleOfScreen();
    void listenToResize();
    void finishShowing();
    void stopSlide();
    virtual void finishHiding(); // called when the window has slid out
    void leaveScreen();
    void unfreezeMap();
    static void returnToWindowBehind();
    void onWindowInFrontClosed();
    void showNextInQueue();
    void fillRebuiltLayout();
    void showRebuiltContent();
    bool isFirstInQueue() const { return !queue_.empty() && queue_.front().get() == this; }
    void leaveQueue(); // if it was this window's turn, shows the next window; does nothing if the window is not in the queue
    void removeFromWindowLists();
    void closeImmediately();

    static inline DialogList queue_, createdDialogs_;
    static inline rt::Weak<Dialog> currentWindow_, topmostPopup_;
    State state_ = CREATED;
    bool unfreezesMap_ = true;
    bool isBuiltForOldScreen_ = false; // true if the player has left the screen for which the window was built
    std::shared_ptr<rt::Tween> slideTween_;
};

} // namespace hollyfen
