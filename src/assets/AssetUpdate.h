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

// One run of the asset update. Asset archives contain the game's pictures.
// 1. Choose a configuration: the first of two addresses in the settings that can be reached.
// 2. Download the configuration, which contains the address of the assets' host.
// 3. Download the host's file list (version.xml) and compare it with the installed file list.
// 4. Download and unpack each archive that has changed.
// 5. Save the host's file list as the new installed file list.
// Each stage starts the next stage. A stage that fails is repeated. If usable assets are already installed, the game starts with
// these assets instead of waiting for the internet connection.
class AssetUpdate : public rt::CallbackOwner {
public:
    AssetUpdate(LoadingProgressView& picture, std::function<void()> onFinished)
        : progressView_(picture), onFinished_(std::move(onFinished)) {}
    void start();
    // Returns the first asset folder without write permission. Empty: there is none, or all assets are already installed.
    static std::string unwritableFolder();

private:
    // Results that are kept after an update, so that another update in the same run of the game can use them.
    struct AssetHostCache : rt::CallbackOwner {
        std::map<std::string, bool> isReachable; // key: address of a configuration; value: true if the address can be reached
        std::string networkCheckUrl;
        rt::Value config;
        std::string hostUrl;
        std::string hostFileListXml;
        std::optional<AssetVersions> hostFileList;
    };
    static AssetHostCache& assetHostCache();

    // -- choosing the host and checking the internet connection
    void removeAssetsOfOtherVersion();
    void pingConfigurationAddresses();
    void ping(const std::string& address);
    void onPingAnswered(const std::string& address);
    void stopPing(const std::string& address);
    void onPingEnded(const std::string& address, bool isReachable);
    void useConfigurationFrom(const std::string& address);
    void onConfigurationUnreachable();
    void checkNetwork();
    void onNetworkChecked(bool reachable);
    void onWatchdogTimer();
    bool isStuck() const;
    void waitNetwork();
    void stopNetworkChecks();

    // -- the stages of the update
    void startNextStage();
    void sendRequest(const std::string& address, void (AssetUpdate::*next)(const std::string& body),
                     rt::Http::ProgressCallback progress = {});
    void requestConfiguration();
    void onConfigurationReceived(const std::string& body);
    void requestHostFileList();
    void onFileListReceived(const std::string& body);
    void readInstalledFileList();
    void createUpdateList();
    void requestNextArchive();
    void onProgress(double received, double total);
    void onArchiveReceived(const std::string& body);
    void onUnpacked();
    void onZipError();
    void onDiskFull();
    void removeArchive();
    void saveInstalledFileList();
    void finish();
    void onFailed();
    void retryLater();

    static bool hasInstalledFileList(); // true if the list of the installed assets exists and is valid
    static bool isComplete();           // true if the assets for this version of the game are installed; they may be outdated
    static bool hasWantedPictureSize(); // true if the installed pictures have the right size for this screen
    void askForDiskSpace();
    void waitForDiskSpace();
    std::function<void()> diskSpaceAlertCallback();
    void onDiskSpaceAlertClosed();
    void closeAlert();
    void showNoConnectionAlert(const char* message, std::function<void()> answered = {});
    std::string hostUrlFrom(const rt::Value& config) const;
    std::string assetFolderUrl() const;

    LoadingProgressView& progressView_;
    std::function<void()> onFinished_;
    std::map<std::string, std::unique_ptr<rt::ReachabilityMonitor>> pings_; // key: address of a configuration
    bool hasChosenConfiguration_ = false;
    std::unique_ptr<rt::ReachabilityMonitor> networkCheck_;
    bool networkCheckSucceeded_ = false; // true if the current connection check (`networkCheck_`) has succeeded
    rt::TimerId watchdogTimer_ = 0, retryTimer_ = 0;
    rt::RequestId requestId_ = 0;
    double lastDataTime_ = 0; // rt::gameMilliseconds() at the moment when the download last received data
    std::string configurationUrl_;

    std::optional<AssetVersions> installedFileList_;
    std::vector<std::string> archives_; // names of the archives to download
    // Tells whether the game waits until each downloaded file is on the disk. The first download does not wait (Sync::Later),
    // because this is faster. If the power fails, the next start downloads everything again.
    rt::Files::Sync diskSyncMode_ = rt::Files::Sync::Now;
    std::size_t archiveIndex_ = 0;    // index in `archives_` of the archive that is being downloaded or unpacked
    double expectedNextFileSize_ = 0; // in bytes
    int reportedProgress_ = 0;        // the last of `trackedProgressSteps` that was reported
    int failureCount_ = 0;            // number of consecutive failures
    bool isUpdateRunning_ = false;    // false: the update waits, for example for the internet connection
    bool isFinished_ = false, isNoConnectionAlertShown_ = false, isUnpackingShown_ = false;
    bool isUpToDate_ = false;        // true if the latest version of all assets is installed
    bool waitsForDiskSpace_ = false; // true while an alert asks the player to free disk space
    ZipManager zipManager_;
};

} // namespace hollyfen
