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

// One run of the asset update. Every stage leads to the next; when one fails, it begins again as soon as the network answers.
class AssetUpdate : public rt::Owner {
public:
    AssetUpdate(LoadingPicture& picture, std::function<void()> onFinished)
        : picture_(picture), onFinished_(std::move(onFinished)) {}
    void start();
    static std::string closedFolder(); // keeps the game from its first start, as no assets can be put there; empty: none does

private:
    // What a second update in the same run of the game need not ask again.
    struct Known : rt::Owner {
        std::map<std::string, bool> reachable; // by address of a configuration
        std::string probeAddress;              // tells whether there is a network
        rt::Value config;
        std::string base;
        std::string serverXml;
        std::optional<AssetVersions> server;
    };
    static Known& known();

    // -- which host, and is there a network?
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
    void failed(); // a request
    void resumeLater();

    static bool hasLocalList();  // an update has come to its end here
    static bool isComplete();    // and it was one of this version of the game
    static bool hasWantedSize(); // of pictures, for this screen
    void askForSpace();
    void waitForSpace();
    std::function<void()> spaceAnswer();
    void onOverStorageSpace();
    void closeAlert();
    void alert(const char* message, std::function<void()> answered = {});
    std::string folderOfDevice() const; // on the host

    LoadingPicture& picture_;
    std::function<void()> onFinished_;
    std::map<std::string, std::unique_ptr<rt::Reachability>> pings_;
    bool chosen_ = false;
    std::unique_ptr<rt::Reachability> probe_;
    bool probed_ = false; // the present probe has found the network
    rt::TimerId watchdog_ = 0, pause_ = 0;
    rt::RequestId request_ = 0;
    double lastByte_ = 0; // when the request last received something
    std::string source_;  // of the configuration

    std::optional<AssetVersions> local_;
    std::vector<std::string> archives_; // to fetch
    // While no list vouches for the assets, a power cut may leave them in pieces: the next start fetches them all again.
    rt::Files::Sync sync_ = rt::Files::Sync::Now;
    std::size_t index_ = 0;
    double transferSize_ = 0; // bytes of the last transfer
    int reportedProgress_ = 0;
    int failures_ = 0; // in a row
    bool loading_ = false, finished_ = false, alerted_ = false, unpackingShown_ = false;
    bool upToDate_ = false;      // everything that the host lists is here
    bool waitsForSpace_ = false; // for the player's answer
    ZipManager zip_;
};

} // namespace hollyfen
