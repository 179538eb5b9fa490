#pragma once

#include "runtime/data/Event.h"

#include <string>

namespace hollyfen {

// The device's module that knows by which link the game was installed. Before `init` all but the first three throw, and a
// question also throws where the device has no such module.
class OrvoReferralExtension {
public:
    static constexpr const char* EXTENSION_ID = "com.orvolab.referralextension.OrvoReferralExtension";

    OrvoReferralExtension() = delete;

    static bool isSupported();
    static bool isInited();
    static void init(); // once; a second call does nothing

    // It reports an OrvoReferralExtensionEvent.
    template <class Owner, class Listener>
    static void addEventListener(const char* type, Owner* owner, Listener listener) {
        dispatcher().on(type, owner, listener);
    }
    static void removeEventListener(const char* type, rt::Owner* owner) { dispatcher().off(type, owner); }

    static std::string getVersion();
    static std::string getAndroidStoreIntentRaw();      // "a=b;referrer=utm_source%3Dpromo"
    static std::string getAndroidStoreReferralString(); // "utm_source=promo"; empty: none
    static rt::Value getAndroidStoreReferralObject();   // the same as a record; absent: none

private:
    static rt::Dispatcher& dispatcher();
};

} // namespace hollyfen
