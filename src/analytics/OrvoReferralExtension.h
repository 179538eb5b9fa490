#pragma once

#include "runtime/data/Event.h"

#include <string>

namespace hollyfen {

// The device's install referrer module. It knows through which link the player has found the game in the app store.
// Call init() first. Otherwise, all functions except isSupported() and isInited() throw an exception.
class OrvoReferralExtension {
public:
    static constexpr const char* EXTENSION_ID = "com.orvolab.referralextension.OrvoReferralExtension";

    OrvoReferralExtension() = delete;

    static bool isSupported();
    static bool isInited();
    static void init(); // a second call does nothing

    // Adds a listener for the module's events. `type`: a constant from OrvoReferralExtensionEvent.
    template <class Owner, class Listener>
    static void addEventListener(const char* type, Owner* owner, Listener listener) {
        dispatcher().on(type, owner, listener);
    }
    static void removeEventListener(const char* type, rt::CallbackOwner* owner) { dispatcher().off(type, owner); }

    // The next functions throw an exception if isSupported() returns false.
    static std::string getVersion();
    static std::string getAndroidStoreIntentRaw(); // for example "a=b;referrer=utm_source%3Dpromo"
    // Returns for example "utm_source=promo", or an empty text if the player has not installed the game through a link.
    static std::string getAndroidStoreReferralString();
    // Returns for example {utm_source: "promo"}, or an absent value if the player has not installed the game through a link.
    static rt::Value getAndroidStoreReferralObject();

private:
    static rt::EventDispatcher& dispatcher();
};

} // namespace hollyfen
