#include "server/MobileDevicePropertiesUtil.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "base/Dim.h"
#include "base/SharedManager.h"
#include "base/Timestamp.h"
#include "base/log/Log.h"
#include "runtime/data/Digest.h"
#include "runtime/data/Random.h"
#include "runtime/data/Utf8.h"
#include "runtime/device/Device.h"
#include "server/MobileNetworkingManager.h"

#include <string_view>

namespace hollyfen {
namespace {

using Networking = MobileNetworkingManager;

constexpr const char* launchDataKey = "StartID";

// On Apple devices, the result of `getDeviceOS` also contains the device's model, for example "iphone os 7 ipad4,1". This table
// maps a part of the result to the device name that is sent to the servers. The first match is used. The last row always matches.
struct DeviceName {
    std::string_view partOfSystemName;
    const char* name;
};
constexpr DeviceName deviceNames[] = {
    {"ipad4,", "ipad3"},     {"ipad3,", "ipad3"}, {"ipad2,", "ipad2"}, {"ipad1,", "ipad1"}, {"iphone3,", "iphone3"},
    {"iphone4,", "iphone4"}, {"ipod4,", "ipod4"}, {"ipod5,", "ipod5"}, {"ip", "unknown"},   {"", "android"},
};

std::string readStoredId(const char* key) { return SharedManager::getSetting(SharedManager::KEY_UINFO, key).text(); }

std::string storeAndReturnId(const char* key, const std::string& id) {
    SharedManager::setSetting(SharedManager::KEY_UINFO, key, id);
    return id;
}

std::string createAndStoreGameStartId() {
    const std::string id = MobileDevicePropertiesUtil::getNID() + "_" + Timestamp::formatTime(Timestamp::serverTime());
    Log::i("getIdForStartTrack id:", id);
    SharedManager::setSetting(launchDataKey, "startID", id);
    return id;
}

} // namespace

std::string MobileDevicePropertiesUtil::getUDID() { return readStoredId("uid") == NO_UDID ? "" : readStoredId("uid"); }
std::string MobileDevicePropertiesUtil::getFullADVID() { return Networking::AD_ID; }

// Returns an id for this device, by which the statistics service recognises it. The id is a checksum of the device's advertising
// id. Returns an empty text if the game cannot read the advertising id.
std::string MobileDevicePropertiesUtil::getADVID() {
    // If the game has already calculated the id, always use this one.
    if (const std::string storedId = readStoredId("advid"); !storedId.empty()) return storedId;

    // The word "limited" means that the device does not provide its advertising id.
    const bool hasAdvertisingId = !Networking::AD_ID.empty() && Networking::AD_ID != "limited";
    if (!hasAdvertisingId) return {};

    // Calculate the id, and store it on the device.
    const char* const edition = "int"; // another edition of the game on the same device gets a different id
    return storeAndReturnId("advid", rt::md5(Networking::AD_ID + edition));
}

std::string MobileDevicePropertiesUtil::getNID() {
    if (const std::string storedId = readStoredId("nid"); !storedId.empty()) return storedId;
    const double random[] = {rt::visualRandom().fraction(), rt::visualRandom().fraction(), rt::visualRandom().fraction()};
    return storeAndReturnId("nid", rt::md5(fmt::format("{}_{}_{}", random[0], random[1], random[2])));
}

// Returns an id for this device. There are three such ids, and not every device has all of them. Returns the first one that
// exists.
std::string MobileDevicePropertiesUtil::getSomeID() {
    // At the start of the game, the ids may not be loaded yet. Then load them now.
    if (Networking::udid.empty() && Networking::adv_id.empty() && Networking::orvo_id.empty()) {
        Networking::udid = getUDID();
        Networking::adv_id = getADVID();
        Networking::orvo_id = getNID();
    }

    if (!Networking::udid.empty()) return Networking::udid;     // the id that was chosen at the first start of the game
    if (!Networking::adv_id.empty()) return Networking::adv_id; // a checksum of the device's advertising id
    return Networking::orvo_id;                                 // a random id, which always exists
}

// The game reports each start to the statistics service twice: soon after the start, and again when the player's id is known.
// Called for each of the two reports. Returns the same id for both, so that the service knows that they belong together.
std::string MobileDevicePropertiesUtil::getIdForStartTrack() {
    static int reportCount = 0; // since the program was started
    ++reportCount;

    // If no id is stored, create and store one. The second report then finds it.
    const std::string storedId = SharedManager::getSetting(launchDataKey, "startID").text();
    if (storedId.empty()) return createAndStoreGameStartId();

    // After the second report, the id is not needed any more. Delete it, so that the next start of the game gets a new one.
    const bool isFirstReport = reportCount == 1;
    if (!isFirstReport) SharedManager::clear(launchDataKey);
    return storedId;
}

std::string MobileDevicePropertiesUtil::getDeviceType() {
    Log::i("[MobileDevicePropertiesUtil] getDeviceType :: Dim.tablet:", Dim::isTablet);
    return Dim::isTablet ? "1" : "0";
}

std::string MobileDevicePropertiesUtil::getDeviceName() {
    const std::string system = getDeviceOS();
    const DeviceName* device = deviceNames;
    while (system.find(device->partOfSystemName) == std::string::npos) ++device;
    Log::i("[MobileDevicePropertiesUtil] getDeviceName ::", device->name);
    return device->name;
}

std::string MobileDevicePropertiesUtil::getDeviceOS() { return rt::utf8::lower(rt::device().info->operatingSystem()); }
std::string MobileDevicePropertiesUtil::getOpenDeviceId() { return rt::device().info->deviceId(); }

// Returns the MAC address of the device's Wi-Fi connection, which the game sends to the statistics service. Returns an empty text
// if the address is unknown.
std::string MobileDevicePropertiesUtil::getMac() {
    Log::i("[MobileDevicePropertiesUtil] getMac :: Start ===========================");
    const rt::Value interfaces = rt::device().info->networkInterfaces();

    // Search the list for the Wi-Fi connection, which is called "wifi" or "en0".
    std::string address, addressBeforeEn0;
    for (std::size_t i = 0; i < interfaces.size() && address.empty(); ++i) {
        const std::string name = rt::utf8::lower(interfaces[i]["name"].text());
        Log::i("|", i, name, interfaces[i]["active"].boolean(), interfaces[i]["hardwareAddress"].text());
        if (name == "wifi" || name == "en0") address = interfaces[i]["hardwareAddress"].text();
        // On some systems, the address of "en0" is in the entry before it. So remember that address too.
        if (name == "en0" && i > 0) addressBeforeEn0 = interfaces[i - 1]["hardwareAddress"].text();
    }

    // If the entry itself has no address, use the one from the entry before it.
    if (address.empty()) {
        Log::i("| No MAC");
        address = addressBeforeEn0;
    }
    Log::i("| MAC:", address);
    Log::i("[MobileDevicePropertiesUtil] getMac :: End =========================");
    return address;
}

std::string MobileDevicePropertiesUtil::model() {
    return KontagentApiWrapperMobile::instance().appStartParameters["device_model"].text("unknown");
}

} // namespace hollyfen
