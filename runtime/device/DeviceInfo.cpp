#include "runtime/app/App.h"
#include "runtime/data/Digest.h"
#include "runtime/device/Desktop.h"

#include <SDL.h>
#include <fstream>
#include <ifaddrs.h>
#include <linux/if_packet.h>
#include <net/if.h>
#include <sys/utsname.h>

namespace rt::desktop {

namespace {

std::string readFirstLine(const char* file) {
    std::string line;
    std::getline(std::ifstream(file), line);
    return line;
}

// Returns the hardware address (MAC address) of a network interface, for example "00:1A:2B:3C:4D:5E". Returns an empty text if
// the interface has no hardware address. `networkInterface` must be an entry with the type AF_PACKET.
std::string hardwareAddress(const ifaddrs& networkInterface) {
    const auto& address = reinterpret_cast<const sockaddr_ll&>(*networkInterface.ifa_addr);
    // Write each byte as a hexadecimal number, with a colon between two numbers.
    std::string text;
    bool hasAddress = false; // false if all bytes are 0
    for (int i = 0; i < address.sll_halen; ++i) {
        text += fmt::format("{}{:02X}", i > 0 ? ":" : "", address.sll_addr[i]);
        if (address.sll_addr[i] != 0) hasAddress = true;
    }
    return hasAddress ? text : std::string();
}

class DeviceInfo : public devices::DeviceInfo {
public:
    devices::Screen screen() const override {
        const App::Options& options = app().options(); // these options contain the current size of the window
        SDL_DisplayMode monitor{};
        if (SDL_GetDesktopDisplayMode(0, &monitor) != 0) monitor = {};
        return {std::max(options.width, monitor.w), std::max(options.height, monitor.h), options.dpi};
    }
    bool hasAccelerometer() const override { return false; }
    devices::Orientation deviceOrientation() const override { return devices::Orientation::Unknown; }
    devices::Orientation screenOrientation() const override { return devices::Orientation::Upright; }
    void rotateScreen(devices::Orientation) override {}
    void addScreenRotationListener(CallbackOwner*, std::function<bool()>) override {}

    std::string language() const override {
        SDL_Locale* locales = SDL_GetPreferredLocales();
        const std::string first = locales && locales->language ? locales->language : "";
        SDL_free(locales);
        return first.size() == 2 ? first : "en"; // SDL reports no language for the locale "C"
    }
    std::string operatingSystem() const override {
        utsname names;
        return uname(&names) == 0 ? std::string(names.sysname) + " " + names.release : "Linux";
    }
    std::string model() const override {
        const std::string product = readFirstLine("/sys/class/dmi/id/product_name");
        return product.empty() ? "PC" : product;
    }
    std::string deviceId() const override {
        // The machine id is confidential, so return only its hash. Use the host name if there is no machine id, for example in a
        // container.
        std::string machineId;
        for (const char* file : {"/etc/machine-id", "/var/lib/dbus/machine-id", "/proc/sys/kernel/hostname"})
            if (machineId.empty()) machineId = readFirstLine(file);
        return sha1("device " + machineId);
    }
    std::string hardwareId() const override { return {}; }

    Value networkInterfaces() const override {
        Value list = Value::list();
        ifaddrs* first = nullptr;
        if (getifaddrs(&first) != 0) return list;
        for (const ifaddrs* entry = first; entry; entry = entry->ifa_next) {
            // Each interface has several entries. Only the entry with the type AF_PACKET contains the hardware address.
            if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_PACKET) continue;
            Value record = Value::record({{"name", entry->ifa_name}, {"active", (entry->ifa_flags & IFF_UP) != 0}});
            const std::string address = hardwareAddress(*entry);
            if (!address.empty()) record.set("hardwareAddress", address);
            list.push(record);
        }
        freeifaddrs(first);
        return list;
    }
};

} // namespace

std::shared_ptr<devices::DeviceInfo> deviceInfo() { return std::make_shared<DeviceInfo>(); }

} // namespace rt::desktop
