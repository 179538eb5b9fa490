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

// Appended to the advertising id before hashing, so that two editions of the game on one device count as two players.
constexpr const char* editionSuffix = "int";
constexpr const char* startIdStorageName = "StartID";

// On Apple devices, the result of `getDeviceOS` also contains the device's model, for example "iphone os 7 ipad4,1". This table
// maps a part of the result to the device name that is sent to the servers. The first match is used.
constexpr std::pair<std::string_view, const char*> deviceNames[] = {
    {"ipad4,", "ipad3"},     {"ipad3,", "ipad3"}, {"ipad2,", "ipad2"}, {"ipad1,", "ipad1"}, {"iphone3,", "iphone3"},
    {"iphone4,", "iphone4"}, {"ipod4,", "ipod4"}, {"ipod5,", "ipod5"}, {"ip", "unknown"},   {"", "android"},
};

std::string readStoredId(const char* key) { return SharedManager::getSetting(SharedManager::KEY_UINFO, key).text(); }

std::string storeId(const char* key, const std::string& id) {
    SharedManager::setSetting(SharedManager::KEY_UINFO, key, id);
    return id;
}

} // namespace

std::string MobileDevicePropertiesUtil::getUDID() { return readStoredId("uid") == NO_UDID ? "" : readStoredId("uid"); }
std::string MobileDevicePropertiesUtil::getFullADVID() { return Networking::AD_ID; }

std::string MobileDevicePropertiesUtil::getADVID() {
    if (!readStoredId("advid").empty() || Networking::AD_ID.empty() || Networking::AD_ID == "limited")
        return readStoredId("advid");
    return storeId("advid", rt::md5(Networking::AD_ID + editionSuffix));
}

std::string MobileDevicePropertiesUtil::getNID() {
    if (!readStoredId("nid").empty()) return readStoredId("nid");
    const double drawn[] = {rt::visualRandom().fraction(), rt::visualRandom().fraction(), rt::visualRandom().fraction()};
    return storeId("nid", rt::md5(fmt::format("{}_{}_{}", drawn[0], drawn[1], drawn[2])));
}

std::string MobileDevicePropertiesUtil::getSomeID() {
    if (Networking::udid.empty() && Networking::adv_id.empty() && Networking::orvo_id.empty()) {
        Networking::udid = getUDID();
        Networking::adv_id = getADVID();
        Networking::orvo_id = getNID();
    }
    return !Networking::udid.empty() ? Networking::udid : !Networking::adv_id.empty() ? Networking::adv_id : Networking::orvo_id;
}

std::string MobileDevicePropertiesUtil::getIdForStartTrack() {
    static int calls = 0;
    const bool first = calls++ == 0;
    std::string id = SharedManager::getSetting(startIdStorageName, "startID").text();
    if (id.empty()) {
        id = getNID() + "_" + Timestamp::formatTime(Timestamp::serverTime());
        Log::i("getIdForStartTrack id:", id);
        SharedManager::setSetting(startIdStorageName, "startID", id);
    } else if (!first) {
        SharedManager::clear(startIdStorageName);
    }
    return id;
}

std::string MobileDevicePropertiesUtil::getDeviceType() {
    Log::i("[MobileDevicePropertiesUtil] getDeviceType :: Dim.tablet:", Dim::isTablet);
    return Dim::isTablet ? "1" : "0";
}

std::string MobileDevicePropertiesUtil::getDeviceName() {
    const std::string system = getDeviceOS();
    const auto* family = deviceNames;
    while (system.find(family->first) == std::string::npos) ++family;
    Log::i("[MobileDevicePropertiesUtil] getDeviceName ::", family->second);
    return family->second;
}

std::string MobileDevicePropertiesUtil::getDeviceOS() { return rt::utf8::lower(rt::device().info->operatingSystem()); }
std::string MobileDevicePropertiesUtil::getOpenDeviceId() { return rt::device().info->deviceId(); }

std::string MobileDevicePropertiesUtil::getMac() {
    Log::i("[MobileDevicePropertiesUtil] getMac :: Start ===========================");
    const rt::Value links = rt::device().info->networkInterfaces();
    std::string address, beforeEn0;
    for (std::size_t i = 0; i < links.size() && address.empty(); ++i) {
        const std::string name = rt::utf8::lower(links[i]["name"].text());
        Log::i("|", i, name, links[i]["active"].boolean(), links[i]["hardwareAddress"].text());
        if (name == "wifi" || name == "en0") address = links[i]["hardwareAddress"].text();
        // On some systems, the list entry before the network interface en0 contains the address of en0.
        if (name == "en0" && i > 0) beforeEn0 = links[i - 1]["hardwareAddress"].text();
    }
    if (address.empty()) {
        Log::i("| No MAC");
        address = beforeEn0;
    }
    Log::i("| MAC:", address);
    Log::i("[MobileDevicePropertiesUtil] getMac :: End =========================");
    return address;
}

std::string MobileDevicePropertiesUtil::model() {
    return KontagentApiWrapperMobile::instance().appStartParameters["device_model"].text("unknown");
}

} // namespace hollyfen
