#pragma once

#include <string>

namespace hollyfen {

// Ids by which the servers recognise this device and this installation. Generated ids are stored and stay the same. An unknown id
// is empty.
class MobileDevicePropertiesUtil {
public:
    static constexpr const char* NO_UDID = "-1"; // stored until an id has been chosen

    static std::string getUDID();  // the id that was chosen at the first start
    static std::string getADVID(); // a hash of the advertising id
    static std::string getFullADVID();
    static std::string getNID();             // a random id for this installation
    static std::string getSomeID();          // the first known one of UDID, ADVID and NID
    static std::string getIdForStartTrack(); // returns the same id for both reports of one start

    static std::string getDeviceType(); // "1" for a tablet, else "0"
    static std::string getDeviceName();
    static std::string getDeviceOS();
    static std::string getMac();
    static std::string getOpenDeviceId();
    static std::string model(); // as sent in the app start report
};

} // namespace hollyfen
