#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// The banner that slides down from the upper edge with a short message. A message that comes while another is shown is dropped.
class NotificationToaster : public Container {
public:
    static constexpr const char* CHECK_MARK = "checkMark";
    static constexpr const char* CROSS_MARK = "crossMark";
    static constexpr double SHOW_TWEEN_DURATION = 0.2, HIDE_TWEEN_DURATION = 0.2, SHOWN_TIME = 3; // seconds

    static NotificationToaster& getInstance();
    // `force`: in place of the one that is shown. `textKey`: of the message, which then follows a change of the language.
    void show(const std::string& message, const std::string& mark = CHECK_MARK, bool force = false,
              const std::string& textKey = {});
    void hide();
    void updateText();
    bool isShown() const { return isShown_; } // until it has left

protected:
    std::string parseUIClass() const override { return "NotificationDialog"; }
    void created() override;

private:
    void onResize();
    void slide(double y, double seconds, std::function<void()> atEnd = {});

    static inline rt::Weak<NotificationToaster> instance;
    bool isShown_ = false;
    std::string textKey_;
    rt::TimerId hiding_ = 0;
};

} // namespace hollyfen
