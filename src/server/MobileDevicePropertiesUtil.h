#pragma once

#include "runtime/device/Device.h"

#include <string>

namespace hollyfen {

// Not built yet.
class MobileDevicePropertiesUtil {
public:
    static std::string model() { return rt::device().facts->model(); }
    static std::string getSomeID() { return rt::device().facts->deviceId(); }
};

} // namespace hollyfen
