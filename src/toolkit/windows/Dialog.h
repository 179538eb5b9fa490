#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "toolkit/containers/Container.h"

#include <functional>
#include <vector>

namespace hollyfen {

class MagicRays;

// A modal window; src/toolkit/README.md shows how one is written. All of them pass through one queue: its head is on screen, the
// others follow in order, each half a second after the former has gone. A window is made for one showing and destroyed when it
// has hidden, which also cancels whatever it still waited for. Making one freezes the scene below it; the end of a hide thaws it.
class Dialog : public Container {
public:
    enum State { CREATED, WAITING, SHOWING, SHOWED, HIDING, HIDDEN }; // WAITING: asked for, and not there yet
    using List = std::vector<std::shared_ptr<Dialog>>;
    static constexpr const char* WAS_SHOWN = "WAS_SHOWN";         // the slide-in has ended, or the window was built again
    static constexpr const char* GIZMO = "gizmo";                 // the child that marks the window's bounds
    static constexpr double SHOW_TIME = 0.666, HIDE_TIME = 0.666; // seconds of the slides
    static constexpr double SHOW_DELAY = 0.5;                     // before a window comes
    static constexpr double SHADE_ALPHA = 0.6;

    // Shared by all. The lists change when a window is told anything: go through a copy.
    static const List& queue() { return queue_; }
    static const List& createdDialogs() { return createdDialogs_; } // on screen, pop-ups too
    static Dialog* current() { return current_.get(); }             // the one whose showing began last, until any window hides
    static Dialog* popup() { return popup_.get(); }                 // lies over the queue
    static bool hasAnyDialog();                                     // on screen
    static bool holdsScreen() { return !queue_.empty() || popup_; } // one is there, or waits for its turn
    static const rt::SpritePtr& layer();                            // of all windows and their shade
    static void resizeLayer();
    static rt::Clock& tweenClock(); // runs the shade
    static void cleanAll();         // takes the shade off the screen
    static void clearQueue();       // those that wait in it never come
    static void hideAll();

    using Container::Container;
    ~Dialog() override;

    State currentState() const { return state_; }
    virtual bool onScreen() const { return state_ == SHOWING || state_ == SHOWED; }
    bool showing() const { return state_ == SHOWING; } // slides in
    bool hiding() const { return state_ == HIDING; }   // slides out
    bool closed() const { return state_ >= HIDING; }   // leaves or has left: nothing brings it back
    std::function<void()> onHideComplete;              // once

    virtual void show();                                 // the queue calls it again when the window's turn has come
    virtual void showShifted();                          // waits right behind the head of the queue, not at its end
    virtual void hide();                                 // refused for a window that waits behind another
    void hideForced();                                   // one that has not come yet is destroyed
    virtual void onBack() { onCloseTriggeredHandler(); } // the back key
    virtual void refresh() {}                            // a pop-up over it has gone
    void recreate();                                     // builds it again from its layout, in place, and fills it
    void destruct() override;                            // its end; a rebuild does not come here

    virtual rt::Rect dialogBounds() const { return dialogBounds_; }
    virtual void disableUnfreeze() { unfreezes_ = false; } // the scene stays frozen when this one has hidden
    virtual void enableUnfreeze() { unfreezes_ = true; }

protected:
    // Puts the window's members into a fresh layout and wires its buttons: when it is first asked to show, and after each
    // rebuild.
    virtual void fill() {}

    void created() override;
    virtual void initBounds();
    // One that has not come by then is destroyed with the screen on which it was made. False: it has to be said all the same, and
    // comes on the next screen without a game.
    virtual bool leavesWithScreen() const { return true; }
    virtual bool canShowOnScreen() const { return true; } // asked every three seconds until it may; others pass it by meanwhile
    virtual bool alwaysNext() const { return false; }     // waits right behind the head, however it is asked for
    virtual void beforeShow() {}                          // as it comes on screen, and after each rebuild there
    virtual void onShow();                                // once, as it comes
    virtual void onShowCompleteHandler();                 // once, when it has come to rest
    virtual void onHideCompleteHandler();                 // once; that of the base destroys the window
    virtual void onCloseTriggeredHandler();
    virtual void onResize();
    virtual void setStartDefaultPosAndTween();
    virtual void showShadow(bool onTop = true);
    virtual void addTweedShadowHide();
    virtual void addMagicRays(); // behind everything, on large devices only

    // The steps of `show` and `hide`, for a window that comes and goes in a way of its own.
    enum class Place { Last, Second };
    bool beginWaiting();        // false: it has been closed
    bool takeTurn(Place place); // false: it waits in the queue
    void appear();              // over the shade; `setStartDefaultPosAndTween` moves it
    void slideOut(double y, double seconds, rt::Ease ease);
    void slide(double y, double seconds, rt::Ease ease, std::function<void()> atEnd); // in place of the slide that runs
    static rt::Point centredPlace(const rt::Rect& bounds);                            // of the origin
    static rt::Quad& shade();                                                         // made when first needed, kept for all
    std::string className() const;                                                    // "ShopDialogMobile"

    rt::Rect dialogBounds_;
    rt::Weak<rt::DisplayObject> buttonClose_;
    std::shared_ptr<MagicRays> magicRays_;

private:
    friend class BasePopUp; // passes the queue by

    static void sizeShadeForShowing();
    static void putShadeBelow(rt::DisplayObject& window);
    template <class Kind>
    static Kind* highest() { // of the windows that are still there
        const auto& all = layer()->childList();
        for (auto window = all.rbegin(); window != all.rend(); ++window)
            if (Kind* const found = dynamic_cast<Kind*>(window->get())) return found;
        return nullptr;
    }
    static void addManualToCreatedDialogs(Dialog& dialog);
    static void removeManualFromCreatedDialogs(const Dialog& dialog);
    static void thawWhenNoneIsLeft();

    void initDialog();               // finds the close button
    bool isForAnotherScreen() const; // built before the screen was turned or left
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
    void stepAside(); // out of the queue
    void leave();     // the queue and the lists

    static inline List queue_, createdDialogs_;
    static inline rt::Weak<Dialog> current_, popup_;
    State state_ = CREATED;
    bool unfreezes_ = true;
    bool outlivedScreen_ = false; // that on which it was asked for; until it has been built anew
    std::shared_ptr<rt::Tween> slide_;
};

} // namespace hollyfen
