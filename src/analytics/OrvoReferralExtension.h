#pragma once

#include "runtime/data/Event.h"

#include <string>

namespace hollyfen {

// The interface to the device's module that knows from which link the game was installed. Before `init` is called, all functions
// except isSupported() and isInited() throw. The functions that get data from the module also throw if the device has no such
// module.
class OrvoReferralExtension {
public:
    static constexpr const char* EXTENSION_ID = "com.orvolab.referralextension.OrvoReferralExtension";

    OrvoReferralExtension() = delete;

    static bool isSupported();
    static bool isInited();
    static void init(); // a second call does nothing

    // Listens to an OrvoReferralExtensionEvent of the module.
    template <class Owner, class Listener>
    static void addEventListener(const char* type, Owner* owner, Listener listener) {
        dispatcher().on(type, owner, listener);
    }
    static void removeEventListener(const char* type, rt::Owner* owner) { dispatcher().off(type, owner); }

    static std::string getVersion();
    static std::string getAndroidStoreIntentRaw();      // for example "a=b;referrer=utm_source%3Dpromo"
    static std::string getAndroidStoreReferralString(); // for example "utm_source=promo"; empty: no referrer
    static rt::Value getAndroidStoreReferralObject();   // the same string as a record; absent: no referrer

private:
    static rt::Dispatcher& dispatcher();
};

} // namespace hollyfen
