#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <string_view>

namespace hollyfen {

// Not built yet.
class KontagentApiWrapperMobile {
public:
    static KontagentApiWrapperMobile& instance() {
        static KontagentApiWrapperMobile client;
        return client;
    }
    struct Api {
        void trackPageRequest(const std::string&) {}
        void trackUserInformation(const std::string&, int /*birthYear*/, const std::string& /*sex*/, int /*friends*/) {}
        void trackEvent(const std::string&, const std::string&, const rt::Value&) {}
        void trackRMK(const std::string&, const std::string& /*reward*/, const std::string& /*description*/, int /*level*/,
                      int /*days*/, const std::string& /*n*/, const std::string& /*slice*/) {}
    } api;
    static inline bool ktAppStartStatSent = false;
    int screen = 0;                         // goes with samples and errors
    rt::Value params = rt::Value::record(); // of the start: build, device_model ...
    void trackAppStart(bool, const std::string&) {}
    void trackPrf(std::string_view, double) {}
    void trackEvent(std::string_view, int = 1) {} // "subtype/subtype/name"
    void trackError(std::string_view, std::string_view, std::string_view) {}
};

} // namespace hollyfen
