#pragma once

#include "analytics/CustomEventsController.h"
#include "analytics/KontagentApi.h"
#include "runtime/anim/Clock.h"

#include <memory>
#include <string>
#include <string_view>

namespace hollyfen {

// Where the game reports what players do. It adds who and where, and hands the message to `api`.
class KontagentApiWrapperMobile : public rt::Owner {
public:
    static KontagentApiWrapperMobile& instance();

    static inline bool ktAppStartStatSent = false; // with the player's id, in this run
    KontagentApi api;
    CustomEventsController customEventsController{api};
    int screen = -1;                        // as the display numbers them; goes with samples and errors
    rt::Value params = rt::Value::record(); // the last record of the start: build, device_model ...

    void trackEvent(std::string_view path, int value = 1); // "name", with up to three subtypes before it: "shop/buy"
    void trackPrf(std::string_view name, double value);
    void trackError(std::string_view category, std::string_view name, std::string_view stack = {});
    void trackAppStart(bool install, const std::string& userId, KontagentApi::Done done = {});
    // From these on the player is known, and the frame rate is reported every half minute.
    void trackUserInformation(const std::string& userId, int birthYear, const std::string& sex, int friendCount);
    void trackApplicationAdded(const std::string& userId);
    void setUserId(const std::string& userId);
    const std::string& userId() const { return userId_; }

private:
    explicit KontagentApiWrapperMobile(const rt::Value& settings);

    const std::string key_;
    std::string userId_;
    std::shared_ptr<rt::DelayedCall> samples_;
};

struct DisplayScreenNameConverter {
    static const char* getScreenName(int screen);
};

} // namespace hollyfen
