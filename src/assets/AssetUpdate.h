#pragma once

#include "assets/AssetVersions.h"
#include "assets/AssetsLoader.h"
#include "assets/ZipManager.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Value.h"
#include "runtime/net/Http.h"
#include "runtime/store/Files.h"

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace hollyfen {

// One run of the asset update. Each stage starts the next one. A stage that fails is repeated as soon as the network answers.
class AssetUpdate : public rt::Owner {
public:
    AssetUpdate(LoadingPicture& picture, std::function<void()> onFinished)
        : picture_(picture), onFinished_(std::move(onFinished)) {}
    void start();
    static std::string closedFolder(); // folder without write access that prevents the first download; empty: none

private:
    // Results that a second update in the same run of the game can reuse.
    struct Known : rt::Owner {
        std::map<std::string, bool> reachable; // by configuration address
        std::string probeAddress;              // requested to find out whether there is a network
        rt::Value config;
        std::string base;
        std::string serverXml;
        std::optional<AssetVersions> server;
    };
    static Known& known();

    // -- choosing the host, checking the network
    void removeOtherVersion();
    void pingConfigurations();
    void ping(const std::string& address);
    void recordPing(const std::string& address, bool reachable);
    void choose(const std::string& address);
    void waitForConfiguration();
    void checkNetwork();
    void onProbe(bool reachable);
    void onWatchdog();
    void waitNetwork();
    void stopWatching();

    // -- stages
    void loadMissingPiece();
    void request(const std::string& address, void (AssetUpdate::*next)(const std::string& body),
                 rt::Http::Progress progress = {});
    void requestConfiguration();
    void onConfiguration(const std::string& body);
    void requestServerList();
    void onServerList(const std::string& body);
    void readLocalList();
    void createUpdateList();
    void requestArchive();
    void onProgress(double received, double total);
    void onArchive(const std::string& body);
    void onUnpacked();
    void onZipError();
    void onDiskFull();
    void removeArchive();
    void saveServerList();
    void finish();
    void failed();
    void resumeLater();

    static bool hasLocalList();  // true if an update has been completed on this device
    static bool isComplete();    // true if an update for this version of the game has been completed
    static bool hasWantedSize(); // true if the installed pictures have the right size for this screen
    void askForSpace();
    void waitForSpace();
    std::function<void()> spaceAnswer();
    void onOverStorageSpace();
    void closeAlert();
    void alert(const char* message, std::function<void()> answered = {});
    std::string folderOfDevice() const; // address of the host's folder for this device

    LoadingPicture& picture_;
    std::function<void()> onFinished_;
    std::map<std::string, std::unique_ptr<rt::Reachability>> pings_;
    bool chosen_ = false;
    std::unique_ptr<rt::Reachability> probe_;
    bool probed_ = false; // true if the current probe has reached the network
    rt::TimerId watchdog_ = 0, pause_ = 0;
    rt::RequestId request_ = 0;
    double lastByte_ = 0; // when the request last received something
    std::string source_;  // address of the chosen configuration

    std::optional<AssetVersions> local_;
    std::vector<std::string> archives_; // names of the archives to download
    // The first download does not sync each file to the disk, which is faster. If a power cut damages files, there is no local
    // list yet, so the next start downloads everything again.
    rt::Files::Sync sync_ = rt::Files::Sync::Now;
    std::size_t index_ = 0;
    double transferSize_ = 0; // bytes of the last transfer
    int reportedProgress_ = 0;
    int failures_ = 0; // consecutive failures
    bool loading_ = false, finished_ = false, alerted_ = false, unpackingShown_ = false;
    bool upToDate_ = false;      // true if everything on the host's list is installed
    bool waitsForSpace_ = false; // true while the player is asked to free storage
    ZipManager zip_;
};

} // namespace hollyfen
