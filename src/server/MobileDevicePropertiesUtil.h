#pragma once

#include <string>

namespace hollyfen {

// The ids by which the servers recognise this device and this installation of the game. An unknown id is an empty text.
class MobileDevicePropertiesUtil {
public:
    static constexpr const char* NO_UDID = "-1"; // stored as the UDID until an id has been chosen

    static std::string getUDID();      // returns the id that was chosen at the first start
    static std::string getADVID();     // returns a hash of the advertising id
    static std::string getFullADVID(); // returns the advertising id itself
    static std::string getNID();       // returns a random id for this installation
    // Returns the first id that is known: from getUDID(), getADVID() or getNID().
    static std::string getSomeID();
    // The game reports each start to the analytics service twice. Returns the same id for both reports.
    static std::string getIdForStartTrack();

    static std::string getDeviceType(); // "1" for a tablet, otherwise "0"
    static std::string getDeviceName();
    static std::string getDeviceOS();
    static std::string getMac();
    static std::string getOpenDeviceId();
    static std::string model(); // returns the device's model, or "unknown"
};

} // namespace hollyfen
