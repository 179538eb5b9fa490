#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// A banner with a short message at the upper edge of the screen.
class NotificationToaster : public Container {
public:
    static constexpr const char* CHECK_MARK = "checkMark";
    static constexpr const char* CROSS_MARK = "crossMark";
    static constexpr double SHOW_TWEEN_DURATION = 0.2, HIDE_TWEEN_DURATION = 0.2, SHOWN_TIME = 3; // seconds

    // What happens to a new message while an older message is still shown.
    enum class IfBusy { KeepOld, Replace }; // Replace: the new message replaces the older message

    static NotificationToaster& getInstance();
    // `mark`: CHECK_MARK or CROSS_MARK. `textKey`: if given, the message is translated again when the language changes.
    void show(const std::string& message, const std::string& mark = CHECK_MARK, IfBusy ifBusy = IfBusy::KeepOld,
              const std::string& textKey = {});
    void hide();
    void updateText();
    bool isShown() const { return isShown_; } // also true while the banner slides out

protected:
    std::string parseUIClass() const override { return "NotificationDialog"; }
    void onCreated() override;

private:
    void onResize();
    void slideTo(double y, double seconds, std::function<void()> atEnd = {});

    static inline rt::Weak<NotificationToaster> instance;
    bool isShown_ = false;
    std::string textKey_;
    rt::TimerId hideTimer_ = 0;
};

} // namespace hollyfen
