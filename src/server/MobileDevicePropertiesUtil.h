#pragma once

#include <string>

namespace hollyfen {

// How the servers know this device and this installation. Each id is made once and kept; one that is not known is empty.
class MobileDevicePropertiesUtil {
public:
    static constexpr const char* NO_UDID = "-1"; // stored while none has been chosen

    static std::string getUDID();  // the first id that was known at the first start
    static std::string getADVID(); // a hash of the advertising id
    static std::string getFullADVID();
    static std::string getNID();             // drawn for this installation
    static std::string getSomeID();          // the first of the three that is known
    static std::string getIdForStartTrack(); // the same for the two reports of one start

    static std::string getDeviceType(); // "1": a tablet
    static std::string getDeviceName();
    static std::string getDeviceOS();
    static std::string getMac();
    static std::string getOpenDeviceId();
    static std::string model(); // as the report of the start had it
};

} // namespace hollyfen
