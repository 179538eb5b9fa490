#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// The device's module that knows by which link the game was installed. One that is missing, or that fails, knows of none.
class OrvoReferralExtension {
public:
    OrvoReferralExtension() = delete;

    static bool isSupported();
    static std::string getVersion();
    static std::string getAndroidStoreIntentRaw();      // "a=b;referrer=utm_source%3Dpromo"
    static std::string getAndroidStoreReferralString(); // "utm_source=promo"; empty: none
    static rt::Value getAndroidStoreReferralObject();   // the same as a record; absent: none
};

} // namespace hollyfen
