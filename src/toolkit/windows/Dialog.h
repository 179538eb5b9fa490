#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "toolkit/containers/Container.h"

#include <functional>
#include <vector>

namespace hollyfen {

class MagicRays;

// A modal window. All of them pass through one queue: its head is on screen, the others follow in order, each half a second after
// the former has gone. A window is made for one showing and destroyed when it has hidden, which also cancels whatever it still
// waited for. Making one freezes the scene below it; the end of a hide thaws it.
class Dialog : public Container {
public:
    enum State { CREATED = 1, SHOWING, SHOWED, HIDING, HIDDEN };
    static constexpr const char* WAS_SHOWN = "WAS_SHOWN";         // the slide-in has ended, or the window was built again
    static constexpr const char* GIZMO = "gizmo";                 // the child that marks the window's bounds
    static constexpr double SHOW_TIME = 0.666, HIDE_TIME = 0.666; // seconds of the slides
    static constexpr double SHOW_DELAY = 0.5;                     // before a window comes
    static constexpr double SHADE_ALPHA = 0.6;

    // Shared by all.
    static inline std::vector<std::shared_ptr<Dialog>> queue;
    static inline std::vector<std::shared_ptr<Dialog>> createdDialogs; // on screen, pop-ups too
    static inline rt::Weak<Dialog> current_;                           // the one whose showing began last, until any window hides
    static inline rt::Weak<Dialog> popup;                              // lies over the queue
    static bool hasAnyDialog();
    static const rt::SpritePtr& layer(); // of all windows and their shade
    static void resizeLayer();
    static rt::Clock& tweenClock(); // runs the shade
    static void addManualToCreatedDialogs(Dialog& dialog);
    static void removeManualFromCreatedDialogs(const Dialog& dialog);
    static void cleanAll(); // takes the shade off the screen
    static void hideAll();

    using Container::Container;
    ~Dialog() override;

    int currentState = CREATED;
    bool onScreen = false;                // from the moment it comes until it begins to leave
    bool showing = false, hiding = false; // slides
    std::function<void()> onHideComplete; // once

    virtual void show();
    virtual void showShifted(); // waits right behind the head of the queue, not at its end
    virtual void showNext();
    virtual void hide();                                 // refused for a window that waits behind another
    virtual void hideForced();                           // also one that has not appeared yet
    virtual void onBack() { onCloseTriggeredHandler(); } // the back key
    virtual void refresh() {}                            // a pop-up over it has gone
    virtual void recreate();                             // builds it again from its layout, in place; subclasses fill it again
    void destruct() override;

    virtual rt::Rect dialogBounds() const { return dialogBounds_; }
    virtual void disableUnfreeze() { unfreezes_ = false; } // the scene stays frozen when this one has hidden
    virtual void enableUnfreeze() { unfreezes_ = true; }

protected:
    void created() override;
    virtual void initBounds();
    virtual void initDialog();                            // finds the close button
    virtual bool canShowOnScreen() const { return true; } // asked every three seconds until it may
    virtual bool alwaysNext() const { return false; }     // waits right behind the head, however it is asked for
    virtual void beforeShow() {}
    virtual void onShow();
    virtual void onShowCompleteHandler();
    virtual void onHideCompleteHandler();
    virtual void onCloseTriggeredHandler();
    virtual void onResize();
    virtual void setStartDefaultPosAndTween();
    virtual void showShadow(bool onTop = true);
    virtual void addTweedShadowHide();
    virtual void addMagicRays(); // behind everything, on large devices only

    static rt::Quad& shade(); // made when it is first needed, kept for all
    static void sizeShadeForShowing();
    static void putShadeBelow(rt::DisplayObject& window);
    template <class Kind>
    static Kind* highest() { // of the windows that are still there
        const auto& all = layer()->childList();
        for (auto window = all.rbegin(); window != all.rend(); ++window)
            if (Kind* const found = dynamic_cast<Kind*>(window->get())) return found;
        return nullptr;
    }
    static rt::Point centredPlace(const rt::Rect& bounds);                            // of the origin
    void slide(double y, double seconds, rt::Ease ease, std::function<void()> atEnd); // in place of the slide that runs
    void stopSlide();
    void keepWhileHiding();
    bool isForAnotherScreen() const; // built before the screen was turned
    std::string className() const;   // "ShopDialogMobile"

    rt::Rect dialogBounds_;
    rt::DisplayObject* buttonClose_ = nullptr;
    std::shared_ptr<MagicRays> magicRays_;

private:
    enum class Place { Last, Second };
    void showLater(Place place);
    void tryToShow(Place place);
    bool takeTurn(Place place); // false: it waits
    void comeOnScreen();
    void passShadeOn();
    void showNextInQueue();
    void leave(); // the queue and the lists
    static void thawWhenNoneIsLeft();

    bool unfreezes_ = true;
    std::weak_ptr<rt::DelayedCall> pendingShow_;
    rt::TimerId pendingRetry_ = 0;
    std::shared_ptr<rt::Tween> slide_;
};

} // namespace hollyfen
