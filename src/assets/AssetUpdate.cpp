#include "assets/AssetUpdate.h"

#include "assets/ServerConfig.h"
#include "base/Dim.h"
#include "base/DimensionManager.h"
#include "base/GameApi.h"
#include "base/GameUtils.h"
#include "base/SharedManager.h"
#include "base/StorageAlerts.h"
#include "base/Timestamp.h"
#include "base/VersionGame.h"
#include "base/log/Log.h"
#include "runtime/app/App.h"
#include "runtime/data/Json.h"
#include "runtime/device/Device.h"
#include "runtime/store/Access.h"
#include "runtime/store/Files.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {
namespace {

// Milliseconds between two checks of the internet connection. Also the timeout for a check, and for a download that receives no
// data.
constexpr double networkTimeout = 5000;
constexpr double firstRetryDelay = 1000, maxRetryDelay = 60'000; // shortest and longest delay before a retry, in milliseconds
constexpr const char* assetFolder = "android";
// The download progress is reported to the statistics at these percentages.
constexpr int trackedProgressSteps[] = {20, 40, 60, 80, 100};

constexpr const char* installedPictureSizeKey = "assetSize"; // the setting's value is "HD" or "SD"

const char* pictureSizeName() { return Dim::HD ? "HD" : "SD"; }

bool isUrl(const std::string& address) { return address.find("://") != address.npos; }
bool isLocalFile(const std::string& address) { return address.starts_with("file:"); }

// Returns a complete URL. The settings can also contain the path of a file that is shipped with the game.
std::string urlFromSettings(const std::string& address) {
    if (address.empty() || isUrl(address)) return address;
    return rt::fileUrl(rt::programFiles().rootFolder() + "/" + address);
}
// Returns the URL of an address in a downloaded configuration. It always belongs to a web server, never to a local file.
std::string webUrl(const std::string& address) {
    const bool hasScheme = address.starts_with("http://") || address.starts_with("https://");
    return hasScheme ? address : "http://" + address;
}
std::string mainConfigurationUrl() { return urlFromSettings(AssetsLoader::assetHostSettings().configAddress); }
std::string backupConfigurationUrl() { return urlFromSettings(AssetsLoader::assetHostSettings().backupConfigAddress); }

// Encodes a path for a URL: "my pictures/map.zip" becomes "my%20pictures/map.zip". The slashes stay as they are.
std::string encodedPath(const std::string& path) {
    std::string result;
    // Each round encodes one name: the text from `from` to the next slash or to the end of the path.
    for (std::size_t from = 0; from <= path.size();) {
        const std::size_t slash = std::min(path.find('/', from), path.size());
        result += rt::urlEncode(std::string_view(path).substr(from, slash - from));
        if (slash < path.size()) result += "/";
        from = slash + 1; // the next name begins after the slash
    }
    return result;
}

// The query contains the current hour, so that a cache keeps the configuration for at most one hour.
std::string configurationQuery() {
    const long long hour = std::llround(rt::wallClock() / Timestamp::HOUR);
    return "?v=" + std::to_string(hour) + AssetsLoader::assetHostSettings().configQuery;
}
// Returns a URL query that contains the time when the game was started. This way, the host's file list never comes from a cache.
const std::string& hostFileListQuery() {
    // Any number would do that is different at each start. This number counts units of 7.2 seconds.
    static const auto startTime = std::int64_t(rt::wallClock() * 1000 / 7200 - 100000);
    static const std::string query = "?rev=" + std::to_string(startTime) + VersionGame::getVersion();
    return query;
}

// Creates a monitor that checks every five seconds whether the address can be reached.
std::unique_ptr<rt::ReachabilityMonitor> createReachabilityMonitor(const std::string& address,
                                                                   std::function<void(bool isReachable)> onChanged) {
    auto monitor = std::make_unique<rt::ReachabilityMonitor>(address, networkTimeout, std::move(onChanged));
    monitor->setIdleTimeout(networkTimeout);
    if (isLocalFile(address)) monitor->allowFileUrl();
    return monitor;
}

} // namespace

AssetUpdate::AssetHostCache& AssetUpdate::assetHostCache() {
    static std::unique_ptr<AssetHostCache> known;
    if (!known) {
        known = std::make_unique<AssetHostCache>();
        rt::app().on(rt::App::EXITING, known.get(), [] { known = nullptr; });
    }
    return *known;
}

void AssetUpdate::start() {
    removeAssetsOfOtherVersion();
    zipManager_.dispatcher.on(ZipManager::ZIP_COMPLETE, this, &AssetUpdate::onUnpacked);
    zipManager_.dispatcher.on(ZipManager::ZIP_ERROR, this, &AssetUpdate::onZipError);
    zipManager_.dispatcher.on(ZipManager::DISK_FULL, this, &AssetUpdate::onDiskFull);
    pingConfigurationAddresses();
}

void AssetUpdate::removeAssetsOfOtherVersion() {
    const std::string installed = SharedManager::getSetting(SharedManager::KEY_COOKIES, SharedManager::VERSION_GAME).text();
    if (installed.empty() || installed == VersionGame::appVersionString()) return;
    Log::add("[AssetsLoader] Deleting the assets of version", installed);
    rt::storage().remove(AssetVersions::FILE_NAME);
    rt::storage().remove(assetFolder);
}

bool AssetUpdate::hasInstalledFileList() {
    const auto list = rt::storage().read(AssetVersions::FILE_NAME);
    return list && AssetVersions::parse(*list);
}

bool AssetUpdate::isComplete() {
    if (!hasInstalledFileList()) return false;
    const auto installedVersion = SharedManager::getSetting(SharedManager::KEY_COOKIES, SharedManager::VERSION_GAME);
    return installedVersion.text() == VersionGame::appVersionString();
}

std::string AssetUpdate::unwritableFolder() {
    return isComplete() ? std::string() : rt::findUnwritableFolder(rt::storage().rootFolder(), assetFolder);
}

bool AssetUpdate::hasWantedPictureSize() {
    std::string installedSize = SharedManager::getSetting(SharedManager::KEY_COOKIES, installedPictureSizeKey).text();
    // Old versions of the game have not stored the size of the installed pictures. Use the name of the pictures' folder instead.
    if (installedSize.empty()) installedSize = rt::storage().exists(std::string(assetFolder) + "/SD") ? "SD" : "HD";
    return installedSize == pictureSizeName();
}

void AssetUpdate::closeAlert() {
    if (!isNoConnectionAlertShown_) return;
    isNoConnectionAlertShown_ = false;
    rt::device().systemServices->closeAlerts();
}

// Tells the player that there is no internet connection. When the player closes this alert, calls `answered`, which usually tries
// again.
void AssetUpdate::showNoConnectionAlert(const char* message, std::function<void()> answered) {
    progressView_.setStatusText("Waiting for connection");
    if (isNoConnectionAlertShown_) return; // one alert is enough; its own callback continues the update
    isNoConnectionAlertShown_ = true;
    rt::device().systemServices->showAlert("No connection", message, {"OK"}, this, [this, answered = std::move(answered)](int) {
        isNoConnectionAlertShown_ = false;
        if (answered && !isFinished_) answered();
    });
}

// -- choosing the host and checking the internet connection

void AssetUpdate::pingConfigurationAddresses() {
    if (!mainConfigurationUrl().empty()) ping(mainConfigurationUrl());
    if (!backupConfigurationUrl().empty()) ping(backupConfigurationUrl());
    if (pings_.empty()) onConfigurationUnreachable(); // both addresses in the settings are empty
}

// Checks for five seconds whether the address can be reached. It is the address of a configuration, a file that tells the game
// where to download its pictures.
void AssetUpdate::ping(const std::string& address) {
    // Start the check. If the main address answers, onPingAnswered() continues the update at once.
    pings_[address] = createReachabilityMonitor(address, [this, address](bool isReachable) {
        if (isReachable) onPingAnswered(address);
    });
    pings_[address]->start();

    // After five seconds, end the check and look at the result.
    rt::timers().afterMilliseconds(networkTimeout, this, [this, address] { stopPing(address); });
}

// Chooses the main address as soon as it has answered. The backup address must wait until all pings have ended, because the main
// address may still answer.
void AssetUpdate::onPingAnswered(const std::string& address) {
    const bool isMainAddress = address == mainConfigurationUrl();
    if (!isMainAddress || hasChosenConfiguration_) return;
    assetHostCache().isReachable[address] = true;
    useConfigurationFrom(address);
}

void AssetUpdate::stopPing(const std::string& address) {
    const auto ping = pings_.find(address);
    const bool isAlreadyStopped = ping == pings_.end(); // for example because the update has finished
    if (isAlreadyStopped) return;
    const bool isReachable = ping->second->isReachable();
    pings_.erase(ping);
    onPingEnded(address, isReachable);
}

// Called when the ping of an address has ended. The game has two addresses for its configuration, a main address and a backup
// address, and pings both at the same time. After the last ping, chooses the address that can be reached.
void AssetUpdate::onPingEnded(const std::string& address, bool isReachable) {
    auto& isAddressReachable = assetHostCache().isReachable;
    isAddressReachable[address] = isReachable;

    // onPingAnswered() may have already chosen the main address.
    if (hasChosenConfiguration_ || isFinished_) return;

    const bool areOtherPingsRunning = !pings_.empty(); // stopPing() has already removed the ended ping
    if (areOtherPingsRunning) return;

    // Prefer the main address.
    if (isAddressReachable[mainConfigurationUrl()])
        useConfigurationFrom(mainConfigurationUrl());
    else if (isAddressReachable[backupConfigurationUrl()])
        useConfigurationFrom(backupConfigurationUrl());
    else
        onConfigurationUnreachable(); // neither address can be reached
}

void AssetUpdate::useConfigurationFrom(const std::string& address) {
    hasChosenConfiguration_ = true;
    assetHostCache().networkCheckUrl = address;
    rt::app().on(rt::App::ACTIVATE, this, &AssetUpdate::checkNetwork);
    checkNetwork();
}

// Called if the configuration cannot be reached, so that the game cannot download its pictures. If pictures are already
// installed, the game starts with them. Otherwise, asks the player to connect to the internet.
void AssetUpdate::onConfigurationUnreachable() {
    if (isComplete()) return finish(); // starts the game with the installed pictures

    const auto& settings = AssetsLoader::assetHostSettings();
    Log::w("[AssetsLoader] The game cannot start yet, because \"assets.config\" cannot be reached ::",
           rt::withoutQuery(settings.configAddress), rt::withoutQuery(settings.backupConfigAddress));

    // When the player has closed the alert, check both addresses again.
    showNoConnectionAlert("You must be connected to the internet when launching the game for the first time.", [this] {
        assetHostCache().isReachable.clear();
        pingConfigurationAddresses();
    });
}

// Checks the internet connection. If there is a connection, starts or continues the update. onWatchdogTimer() calls this function
// again every five seconds until the update has finished.
void AssetUpdate::checkNetwork() {
    if (isFinished_ || waitsForDiskSpace_) return; // while the disk is full, the update waits for the player
    stopNetworkChecks();                           // ends the previous check

    // Try to reach a server. If it answers, onNetworkChecked() continues the update.
    networkCheckSucceeded_ = false;
    const std::string& address = assetHostCache().networkCheckUrl;
    networkCheck_ = createReachabilityMonitor(address, [this](bool isReachable) { onNetworkChecked(isReachable); });
    networkCheck_->start();

    // After five seconds, onWatchdogTimer() looks at the result and starts the next check.
    watchdogTimer_ = rt::timers().afterMilliseconds(networkTimeout, this, [this] { onWatchdogTimer(); });
}

void AssetUpdate::stopNetworkChecks() {
    rt::timers().cancel(watchdogTimer_);
    if (networkCheck_) networkCheck_->stop();
}

void AssetUpdate::onNetworkChecked(bool isReachable) {
    const bool isFirstSuccess = isReachable && !networkCheckSucceeded_; // a check can report its success several times
    if (!isFirstSuccess) return;
    networkCheckSucceeded_ = true;
    const bool waitsForRetry = retryTimer_ != 0;
    if (!isUpdateRunning_ && !waitsForRetry) startNextStage();
}

// Called five seconds after each check of the internet connection. If the check has failed and the update is stuck, tells the
// player. Then starts the next check.
void AssetUpdate::onWatchdogTimer() {
    if (!networkCheckSucceeded_ && isStuck()) {
        rt::http().cancel(requestId_);
        isUpdateRunning_ = false;
        waitNetwork();
    }
    checkNetwork();
}

// Returns true if the update cannot start, or if its download has stopped. A failed check of the connection is not enough to know
// this, because a running download can delay the response to the check.
bool AssetUpdate::isStuck() const {
    const bool isDownloading = requestId_ != 0;
    if (isDownloading) return rt::gameMilliseconds() - lastDataTime_ >= networkTimeout;
    const bool hasStarted = isUpdateRunning_ || archiveIndex_ > 0;
    return !hasStarted;
}

void AssetUpdate::waitNetwork() {
    if (isComplete()) return finish();
    showNoConnectionAlert("Check network connection.", [this] { checkNetwork(); });
}

// -- stages

// The update consists of several stages, and each stage starts the next stage. This function is called at the beginning, and
// again after a failure. It starts or repeats the first stage that has not succeeded yet.
void AssetUpdate::startNextStage() {
    isUpdateRunning_ = true;
    if (!assetHostCache().config.isRecord())
        requestConfiguration(); // downloads the address of the host, the server with the pictures
    else if (!assetHostCache().hostFileList)
        requestHostFileList(); // downloads the list of all archives (ZIP files with pictures) on the host
    else if (!installedFileList_)
        readInstalledFileList(); // reads the list of the archives that are already installed
    else if (archives_.empty())
        createUpdateList(); // compares both lists to find the archives that have changed
    else
        requestNextArchive(); // downloads the next of these archives
}

// The game downloads new pictures in several stages. Each stage calls this function to download a file. When the file has
// arrived, the member function `next` gets its content and continues the update. If the download fails, onFailed() is called
// instead.
void AssetUpdate::sendRequest(const std::string& address, void (AssetUpdate::*next)(const std::string& body),
                              rt::Http::ProgressCallback progress) {
    rt::HttpRequest request;
    request.url = address;
    request.allowFileUrl = isLocalFile(address); // the game's settings can name a file on this device instead of a server
    lastDataTime_ = rt::gameMilliseconds();      // isStuck() uses this time to find out whether the download has stopped

    requestId_ = rt::http().send(
        std::move(request), this,
        // Called when the download has ended.
        [this, next](const rt::HttpResult& result) {
            requestId_ = 0;          // no download is running now
            if (isFinished_) return; // the update no longer needs the file
            if (result.ok && result.status == 200) return (this->*next)(result.body);
            Log::e("[AssetsLoader] A request failed ::", result.status, result.error);
            onFailed();
        },
        // Called whenever data arrives.
        [this, progress = std::move(progress)](double received, double total) {
            lastDataTime_ = rt::gameMilliseconds();
            expectedNextFileSize_ = total; // the game assumes that the next file has the same size
            if (progress) progress(received, total);
        });
}

void AssetUpdate::onFailed() {
    isUpdateRunning_ = false;
    if (!isComplete()) showNoConnectionAlert("You must be connected to the internet.");
    retryLater();
}

// Called after a failure. Tries again after a delay. The delays are 0, 1, 2, 4, 8 seconds and so on, but never more than a
// minute.
void AssetUpdate::retryLater() {
    // After two failures, start the game with the installed pictures. A broken host must not prevent the player from playing.
    ++failureCount_;
    if (failureCount_ >= 2 && isComplete()) return finish();

    // Calculate the delay in milliseconds.
    const bool isFirstFailure = failureCount_ == 1;
    const double doubledDelay = firstRetryDelay * std::pow(2, failureCount_ - 2); // doubles after each further failure
    const double delay = isFirstFailure ? 0 : std::min(maxRetryDelay, doubledDelay);

    // Wait, and then continue the update if there is an internet connection.
    rt::timers().cancel(retryTimer_);
    retryTimer_ = rt::timers().afterMilliseconds(delay, this, [this] {
        retryTimer_ = 0;
        checkNetwork();
    });
}

void AssetUpdate::requestConfiguration() {
    const bool isMainReachable = assetHostCache().isReachable[mainConfigurationUrl()];
    configurationUrl_ = isMainReachable ? mainConfigurationUrl() : backupConfigurationUrl();
    sendRequest(configurationUrl_ + configurationQuery(), &AssetUpdate::onConfigurationReceived);
}

// Called with the downloaded configuration. Its most important part is the address of the host, the server with the game's
// pictures.
void AssetUpdate::onConfigurationReceived(const std::string& body) {
    // The configuration must be a JSON record.
    const rt::Value config = rt::json::parse(body).value_or(rt::Value());
    if (!config.isRecord()) {
        Log::e("[AssetsLoader] The configuration is damaged");
        return onFailed();
    }

    // Keep the configuration, so that the game does not have to download it again.
    assetHostCache().config = config;
    failureCount_ = 0; // only failures without a success between them are counted

    // The configuration can contain another address for checking the internet connection.
    const std::string networkCheckAddress = config["internet_static"].text();
    if (!networkCheckAddress.empty()) assetHostCache().networkCheckUrl = webUrl(networkCheckAddress);

    // The configuration also tells the game where to send its log. Without HTTPS, an attacker could change this address and read
    // the log, so ignore the address in this case.
    const bool isTrusted = ServerConfig::isTrusted(configurationUrl_);
    GameApi::get().onRemoteConfig(isTrusted ? ServerConfig::settingsUpdatedWith(config) : ServerConfig::settings());
    GameApi::get().onLoadingStep("config_json_loaded"); // for the statistics

    // Ask the host for the list of its files.
    assetHostCache().hostUrl = hostUrlFrom(config);
    requestHostFileList();
}

// Returns the address of the host, the server with the game's pictures. `config`: the downloaded configuration, which usually
// contains this address.
std::string AssetUpdate::hostUrlFrom(const rt::Value& config) const {
    // If the configuration was downloaded from its backup address, the host's address has another name in it.
    const bool isBackup = configurationUrl_ != mainConfigurationUrl();
    const std::string host = config[isBackup ? "update_backup" : "update"].text();

    // If the configuration contains no address, use the address from the game's settings.
    return host.empty() ? urlFromSettings(AssetsLoader::assetHostSettings().defaultHostAddress) : webUrl(host);
}

std::string AssetUpdate::assetFolderUrl() const {
    const auto& settings = AssetsLoader::assetHostSettings();
    const bool isInDirectory = VersionGame::getVersion() >= settings.minGameVersionForDirectory;
    const std::string directory = isInDirectory ? settings.directory : "";
    return assetHostCache().hostUrl + "/" + directory + "/" + settings.buildDirectory + "/AND_" + pictureSizeName() + "/";
}

void AssetUpdate::requestHostFileList() {
    sendRequest(assetFolderUrl() + AssetVersions::FILE_NAME + hostFileListQuery(), &AssetUpdate::onFileListReceived);
}

// Called with the downloaded file list of the host, the server with the game's pictures. The list contains the current version of
// each archive (a ZIP file with pictures).
void AssetUpdate::onFileListReceived(const std::string& body) {
    assetHostCache().hostFileList = AssetVersions::parse(body);
    if (!assetHostCache().hostFileList) {
        Log::e("[AssetsLoader] The host's file list is damaged");
        return onFailed();
    }

    // Keep the original text too. At the end of the update, it is saved as the list of the installed files.
    assetHostCache().hostFileListXml = body;

    // Continue with the next stage, which compares this list with the installed files.
    failureCount_ = 0;
    readInstalledFileList();
}

// A step of the update that downloads the game's pictures. Reads the list of the files that are already installed. Then
// createUpdateList() compares this list with the server's list, and starts the download.
void AssetUpdate::readInstalledFileList() {
    if (const auto xml = rt::storage().read(AssetVersions::FILE_NAME)) installedFileList_ = AssetVersions::parse(*xml);
    const bool isFirstDownload = !installedFileList_; // there is no list yet

    // The first download does not wait until each file is on the disk, because this is faster. If the power fails, the next start
    // downloads everything again.
    diskSyncMode_ = isFirstDownload ? rt::Files::Sync::Later : rt::Files::Sync::Now;
    if (isFirstDownload) GameApi::get().onFirstLaunch();

    // There are pictures in two sizes. If the installed pictures have the wrong size for this screen, all files must be
    // downloaded again. To do so, use an empty list, as if no file was installed.
    if (isFirstDownload || !hasWantedPictureSize()) installedFileList_.emplace();
    createUpdateList();
}

void AssetUpdate::createUpdateList() {
    archives_ = assetHostCache().hostFileList->archivesChangedSince(*installedFileList_);
    if (archives_.empty()) return saveInstalledFileList();
    const std::string versionOfEmptyList = AssetVersions().listVersion();
    const bool hasInstalledAssets = installedFileList_->listVersion() != versionOfEmptyList;
    if (hasInstalledAssets) GameApi::get().onLoadingStep("loading_asset_updates");
    requestNextArchive();
}

// Downloads the next archive, a ZIP file with pictures. When it is unpacked, onUnpacked() increments `archiveIndex_` and calls
// this function again.
void AssetUpdate::requestNextArchive() {
    // After the last archive, save the host's file list. The next update compares this list with the host's new list.
    const bool areAllInstalled = archiveIndex_ == archives_.size();
    if (areAllInstalled) {
        if (isUnpackingShown_) GameApi::get().onLoadingStep("unpacking_zips_complete");
        return saveInstalledFileList();
    }

    // The disk must have enough space. The size of the next archive is unknown, so assume that it is as large as the previous
    // file.
    const bool hasSpace = GameUtils::isAvailableStorageSpace(std::int64_t(expectedNextFileSize_), diskSpaceAlertCallback());
    if (!hasSpace) return waitForDiskSpace(); // an alert has already asked the player to free some space

    // Download the archive. The URL contains the version of the pictures, so that a cache does not return an older archive.
    const std::string version = assetHostCache().hostFileList->listVersion();
    const std::string url = assetFolderUrl() + encodedPath(archives_[archiveIndex_]) + "?" + rt::urlEncode(version);
    sendRequest(url, &AssetUpdate::onArchiveReceived, [this](double received, double total) { onProgress(received, total); });
}

// Called repeatedly while an archive is downloaded. Shows the player the progress of the whole update. `received` and `total`:
// bytes of the current archive. `total` is 0 if the host does not send the size of the archive.
void AssetUpdate::onProgress(double received, double total) {
    // Calculate the progress of all archives together. For example, the first of four archives is complete, and half of the
    // second has arrived. Then the progress is 1.5 / 4 = 37.5 %.
    const double currentArchivePart = total > 0 ? received / total : 0;
    const double percent = std::min(100.0, (double(archiveIndex_) + currentArchivePart) / double(archives_.size()) * 100);
    isUpdateRunning_ = true; // data arrives, so the update is not waiting

    // Show the progress on the startup screen.
    progressView_.setStatusText("Downloading updates");
    progressView_.setProgressText(int(std::ceil(percent)));
    progressView_.setProgress(std::max(1, int(percent)));

    // Report 20 %, 40 % and so on to the statistics, each only once.
    for (const int step : trackedProgressSteps) {
        if (percent < step || reportedProgress_ >= step) continue;
        reportedProgress_ = step;
        GameApi::get().onLoadingStep("dowloading_zips", std::to_string(step));
    }
}

// Called with a downloaded archive, a ZIP file with pictures. Writes it to the disk and unpacks it. Then onUnpacked() requests
// the next archive.
void AssetUpdate::onArchiveReceived(const std::string& body) {
    // Show the player that this archive is complete. After the last archive, also show that only the unpacking is left.
    onProgress(1, 1);
    const bool isLastArchive = archiveIndex_ + 1 == archives_.size();
    if (isLastArchive) {
        progressView_.setStatusText("Unpacking updates");
        GameApi::get().onLoadingStep("unpacking_zips");
        isUnpackingShown_ = true;
    }

    // When the archive is on the disk, unpack it. When everything is unpacked, onUnpacked() is called.
    const std::string& file = archives_[archiveIndex_];
    const auto onWritten = [this, file](bool isWritten) {
        if (isWritten) return zipManager_.setupZip(file, diskSyncMode_);
        Log::e("[AssetsLoader] An archive cannot be written");
        onDiskFull();
    };

    // Write the archive to the disk in the background.
    //
    // The operating system first keeps a new file in memory, and writes it to the disk a little later. `diskSyncMode_` tells
    // whether the game waits for this. Waiting is safer if the power fails, but slower.
    rt::storage().writeLater(file, body, this, onWritten, diskSyncMode_);
}

void AssetUpdate::onUnpacked() {
    zipManager_.deleteZip();
    closeAlert();
    failureCount_ = 0;
    ++archiveIndex_;
    requestNextArchive();
}

// Called if the downloaded archive is damaged. Deletes the archive and downloads it again.
void AssetUpdate::onZipError() {
    GameApi::get().onLoadingStep("zip_error");
    removeArchive();
    isUpdateRunning_ = false;
    retryLater();
}

void AssetUpdate::onDiskFull() {
    removeArchive();
    askForDiskSpace();
}

void AssetUpdate::removeArchive() {
    const std::string& file = archives_[archiveIndex_];
    const bool isFile = rt::storage().size(file) >= 0; // for a folder, size() returns -1
    if (isFile) rt::storage().remove(file);
}

void AssetUpdate::saveInstalledFileList() {
    rt::storage().writeLater(AssetVersions::FILE_NAME, assetHostCache().hostFileListXml, this, [this](bool isWritten) {
        isUpToDate_ = true;
        if (!isWritten) return askForDiskSpace(); // without this file, the next start would download everything again
        SharedManager::setSetting(SharedManager::KEY_COOKIES, installedPictureSizeKey, pictureSizeName());
        finish();
    });
}

// Called if a file could not be written, usually because the disk is full or the player's disk quota is used up.
void AssetUpdate::askForDiskSpace() {
    if (isComplete()) return finish();
    StorageAlerts::showDiskFull(std::int64_t(expectedNextFileSize_) + GameUtils::STORAGE_RESERVE, diskSpaceAlertCallback());
    waitForDiskSpace();
}

void AssetUpdate::waitForDiskSpace() {
    isUpdateRunning_ = false;
    waitsForDiskSpace_ = true;
    stopNetworkChecks();
    GameApi::get().onLoadingStep("error_no_space");
}

std::function<void()> AssetUpdate::diskSpaceAlertCallback() {
    return [owner = rt::Weak(this)] {
        if (owner) owner->onDiskSpaceAlertClosed();
    };
}

void AssetUpdate::onDiskSpaceAlertClosed() {
    waitsForDiskSpace_ = false;
    if (isFinished_) return;
    if (hasInstalledFileList()) return finish(); // start the game with the installed assets
    checkNetwork();
}

// Ends the update, even if it was not successful. Then the game starts with the installed pictures.
void AssetUpdate::finish() {
    if (isFinished_) return;
    isFinished_ = true;

    // Close the alert about the missing internet connection, if it is open.
    closeAlert();

    // There are pictures in two sizes, HD and SD, and only one size is installed. If the game wants to use the other size, let it
    // use the installed size instead.
    const bool isWantedSizeInstalled = isUpToDate_ || hasWantedPictureSize(); // a complete update installs the wanted size
    if (!isWantedSizeInstalled) {
        Log::add("[AssetsLoader] The pictures in", pictureSizeName(), "are not available; using the installed pictures");
        DimensionManager::setHD(!Dim::HD);
    }

    // Show the player that the update is complete.
    progressView_.setStatusText("Load game");
    progressView_.setProgress(100);

    // Stop everything that may still be running. The order does not matter.
    zipManager_.clearZip();        // unpacking an archive
    rt::http().cancel(requestId_); // a download
    stopNetworkChecks();           // checks of the internet connection
    pings_.clear();                // checks whether the servers can be reached

    // Store to which version of the game the installed pictures belong. Another version deletes them when it starts.
    // KEY_COOKIES is the name of the game's general settings.
    SharedManager::setSetting(SharedManager::KEY_COOKIES, SharedManager::VERSION_GAME, VersionGame::appVersionString());
    SharedManager::flushData();

    // Do not check the connection any more when the player returns to the game.
    rt::app().off(rt::App::ACTIVATE, this, &AssetUpdate::checkNetwork);

    // Let the game continue. This comes last, because this object is destroyed soon afterwards.
    onFinished_();
}

} // namespace hollyfen
