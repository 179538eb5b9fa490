#pragma once

#include "analytics/CustomEventsController.h"
#include "analytics/KontagentApi.h"
#include "runtime/anim/Clock.h"

#include <memory>
#include <string>
#include <string_view>

namespace hollyfen {

// Reports to a statistics service what the player does. Adds data such as the player's id and level to each message.
class KontagentApiWrapperMobile : public rt::CallbackOwner {
public:
    static KontagentApiWrapperMobile& instance();

    static inline bool ktAppStartStatSent = false; // true if the game has reported its start together with the player's id
    KontagentApi api;
    CustomEventsController customEventsController{api};
    int screen = -1; // number of the current screen, see DisplayScreenNameConverter
    // The data of the last call to trackAppStart(), such as `build` and `device_model`.
    rt::Value appStartParameters = rt::Value::record();

    // `path`: up to three subtypes, followed by the name of the event. For example, "shop/buy" is the event "buy" with the
    // subtype "shop".
    void trackEvent(std::string_view path, int value = 1);
    void trackPrf(std::string_view name, double value);
    void trackError(std::string_view category, std::string_view name, std::string_view stack = {});
    void trackAppStart(bool install, const std::string& userId, KontagentApi::AcceptedCallback done = {});
    // The next three functions also set the player's id. As soon as one of them was called, the frame rate is reported every 30
    // seconds.
    void trackUserInformation(const std::string& userId, int birthYear, const std::string& sex, int friendCount);
    void trackApplicationAdded(const std::string& userId);
    void setUserId(const std::string& userId);
    const std::string& userId() const { return userId_; }

private:
    explicit KontagentApiWrapperMobile(const rt::Value& settings);

    const std::string apiKey_;
    std::string userId_;
    std::shared_ptr<rt::DelayedCall> frameRateTimer_;
};

struct DisplayScreenNameConverter {
    static const char* getScreenName(int screen);
};

} // namespace hollyfen
