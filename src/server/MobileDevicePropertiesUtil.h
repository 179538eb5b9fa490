#pragma once

#include "runtime/device/Device.h"

#include <string>

namespace hollyfen {

// Not built yet.
class MobileDevicePropertiesUtil {
public:
    static std::string model() { return rt::device().facts->model(); }
    static std::string getIdForStartTrack() { return {}; }
    static std::string getOpenDeviceId() { return {}; }
    static std::string getMac() { return {}; }
    static std::string getADVID() { return {}; }
    static std::string getSomeID() { return rt::device().facts->deviceId(); }
};

} // namespace hollyfen
