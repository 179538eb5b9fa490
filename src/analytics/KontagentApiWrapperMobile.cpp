#include "analytics/KontagentApiWrapperMobile.h"

#include "analytics/Collectors.h"
#include "analytics/notifications/APN.h"
#include "app/Main.h"
#include "base/SharedManager.h"
#include "base/TimeoutUtil.h"
#include "base/VersionGame.h"
#include "base/log/Log.h"
#include "runtime/data/Digest.h"
#include "runtime/data/Utf8.h"
#include "runtime/device/Device.h"
#include "server/MobileDevicePropertiesUtil.h"
#include "social/PellSocApi.h"

#include <charconv>
#include <sstream>

namespace hollyfen {
namespace {

using rt::Value;

constexpr double secondsBetweenReports = 30; // time between two reports of the frame rate
constexpr int maxSubtypes = 3;
constexpr const char* screenNames[] = {"menu_screen", "map_screen", "game_screen", "game_minesweeper_screen",
                                       "load_game_res_screen"};

bool isMainCreated() { return Main::instance != nullptr; }

// Returns a checksum (SHA-1) of a MAC address, by which the statistics service recognises the device. `mac` is the address in
// hexadecimal digits, without colons. Returns an absent value if a digit is invalid.
Value hashedMac(const std::string& mac) {
    // Convert each pair of digits to a byte. For example, "1f" becomes 31.
    std::string bytes;
    for (std::size_t at = 0; at + 2 <= mac.size(); at += 2) {
        const char* const digits = &mac[at];
        unsigned char byte = 0;
        const bool areBothValid = std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2;
        if (!areBothValid) return {};
        bytes += char(byte);
    }

    return rt::sha1(bytes);
}

// Returns the version of the device's operating system for the statistics, for example "6.1" for "Linux 6.1". Returns an absent
// value if the system is not iPhone OS, Windows or Linux.
Value systemVersion() {
    const std::string system = rt::utf8::lower(rt::device().info->operatingSystem());
    for (const std::string_view name : {"iphone os ", "windows ", "linux "}) {
        if (!system.starts_with(name)) continue;
        // The version follows after the system's name. Read it up to the next space.
        std::string version;
        std::istringstream(system.substr(name.size())) >> version;
        if (!version.empty()) return version;
    }
    return {};
}

} // namespace

const char* DisplayScreenNameConverter::getScreenName(int screen) {
    return screen >= 0 && screen < std::ssize(screenNames) ? screenNames[screen] : "preloader_screen";
}

KontagentApiWrapperMobile::KontagentApiWrapperMobile(const Value& settings)
    : api(settings["api_key"].text(), settings["collector"].text(), settings["app_start"].text()),
      apiKey_(settings["api_key"].text()) {}

KontagentApiWrapperMobile& KontagentApiWrapperMobile::instance() {
    static KontagentApiWrapperMobile only(collectors::analyticsSettings());
    return only;
}

// Tells a statistics service what the player has done. `path` contains the name of the event after up to three subtypes. For
// example, "shop/from_map" is the event "from_map" with the subtype "shop".
void KontagentApiWrapperMobile::trackEvent(std::string_view path, int value) {
    Log::add("[trackEvent] =", path);

    // Take the subtypes from the beginning of `path`. At the end, `path` contains only the name of the event.
    Value options = Value::record();
    int subtypeCount = 0;
    for (std::size_t slash = path.find('/'); slash != path.npos; slash = path.find('/')) {
        ++subtypeCount;
        if (subtypeCount <= maxSubtypes) options.set("subtype" + std::to_string(subtypeCount), path.substr(0, slash));
        path.remove_prefix(slash + 1);
    }

    // Add the value and the player's level, and send the event.
    options.set("value", value);
    if (isMainCreated()) options.set("level", Main::player.level()); // the level is unknown while the game is starting
    Log::add("[trackEvent] =", path, "-", options);
    api.trackEvent(PellSocApi::KT_network_user_id(), std::string(path), options);
}

// Tells a statistics service how well the game runs on this device. For example, `name` is "fps", and `value` is the number of
// frames per second.
void KontagentApiWrapperMobile::trackPrf(std::string_view name, double value) {
    const rt::devices::Screen size = rt::device().info->screen();
    // The statistics service has chosen these short names.
    api.trackPrf(Value::record({{"n", name},
                                {"v", value},
                                {"b", VersionGame::getVersion()},
                                {"r", rt::device().info->operatingSystem()},
                                {"sw", size.width},
                                {"sh", size.height},
                                {"s", PellSocApi::KT_network_user_id()}, // the player's id
                                {"l", Main::player.level()},
                                {"st1", DisplayScreenNameConverter::getScreenName(screen)}})); // for example "map_screen"
}

// Tells a statistics service about an error, for example a failed payment. `name` says what has failed, and `stack` contains
// details. The service has no field for the category, so the category is not sent.
void KontagentApiWrapperMobile::trackError(std::string_view /*category*/, std::string_view name, std::string_view stack) {
    // The statistics service has chosen these short names. "s" is the player's id, and "l" is the player's level.
    api.trackError(Value::record({{"s", PellSocApi::KT_network_user_id()},
                                  {"st", stack},
                                  {"st1", VersionGame::getPlatform()},
                                  {"st2", DisplayScreenNameConverter::getScreenName(screen)}, // for example "map_screen"
                                  {"l", isMainCreated() ? Main::player.level() : 0},
                                  {"n", name},
                                  {"b", VersionGame::getVersion()}}));
}

// Tells a statistics service that the game was started. The game calls this function twice for each start: first with an empty
// `userId`, and again when the player's id is known.
// - install: true if this is the first start after the installation
// - done: called when the service has accepted the message
void KontagentApiWrapperMobile::trackAppStart(bool install, const std::string& userId, KontagentApi::AcceptedCallback done) {
    const rt::devices::DeviceInfo& device = *rt::device().info;

    // Collect data about the player, the device and the game. The statistics service has chosen the names of these parameters.
    appStartParameters = Value::record({{"install", install},
                                        {"user_id", userId},
                                        {"client_uid", MobileDevicePropertiesUtil::getIdForStartTrack()},
                                        {"install_at", SharedManager::getSetting(SharedManager::KEY_UINFO, "install_at")},
                                        {"platform", VersionGame::getPlatform()},
                                        {"build", VersionGame::appVersionString()},
                                        {"app", "tobrel2_int"}, // this game's name at the statistics service
                                        {"dloc", rt::utf8::upper(device.language()) == "RU" ? "RU" : "EN"}, // device's language
                                        {"gloc", "RU"}, // a fixed value, even if the game uses another language
                                        {"push_token", APN::token},
                                        {"tz", -rt::timeZoneMinutes() / 60}, // UTC minus local time, in hours
                                        {"oudid", MobileDevicePropertiesUtil::getOpenDeviceId()}});

    // Add more data about the device. Leave out what is unknown.
    const auto setIfKnown = [this](const char* name, const Value& value) {
        if (!value.text().empty()) appStartParameters.set(name, value);
    };
    std::string mac = rt::utf8::lower(MobileDevicePropertiesUtil::getMac());
    std::erase(mac, ':');
    setIfKnown("mac", mac);
    if (!mac.empty()) setIfKnown("odin", hashedMac(mac));                             // a hash that identifies the device
    appStartParameters.set("advertising_id", MobileDevicePropertiesUtil::getADVID()); // sent even if it is empty
    setIfKnown("android_imei", device.hardwareId());
    setIfKnown("device_model", device.model());
    setIfKnown("os", systemVersion());

    // The second call also sends the player's id, together with the game's key at the statistics service. The first call sends
    // neither of them.
    if (!userId.empty()) {
        appStartParameters.set("kt_key", apiKey_);
        appStartParameters.set("s", userId); // "s" is the player in all messages to this service
    }

    // Send the message. The log must not contain the key, so write a copy without secrets to it.
    api.trackAppStart(appStartParameters, std::move(done));
    Log::add("[trackAppStart] =", KontagentApi::withoutSecrets(appStartParameters));
}

void KontagentApiWrapperMobile::trackUserInformation(const std::string& userId, int birthYear, const std::string& sex,
                                                     int friendCount) {
    setUserId(userId);
    const char* const gender = sex.empty() ? "u" : sex == SocApiUser::FEMALE ? "f" : "m";
    api.trackUserInformation(userId, Value::record({{"birthYear", birthYear}, {"gender", gender}, {"friendCount", friendCount}}));
}

void KontagentApiWrapperMobile::trackApplicationAdded(const std::string& userId) {
    setUserId(userId);
    api.trackApplicationAdded(userId);
}

// Sets the player's id for the statistics service. The first call also starts a timer that reports the frame rate every 30
// seconds.
void KontagentApiWrapperMobile::setUserId(const std::string& userId) {
    if (apiKey_.empty()) return; // the game's settings contain no key for the service
    userId_ = userId;
    customEventsController.userId = userId;

    // Start the timer. Use rt::clock(), which stops while the device sleeps. A timer from rt::timers() would send all missed
    // reports when the device wakes up.
    if (!frameRateTimer_)
        frameRateTimer_ =
            rt::clock().everySeconds(secondsBetweenReports, this, [this] { trackPrf("fps", TimeoutUtil::frameRate); });
}

} // namespace hollyfen
