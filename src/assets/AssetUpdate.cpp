#include "assets/AssetUpdate.h"

#include "assets/ServerConfig.h"
#include "base/Dim.h"
#include "base/DimensionManager.h"
#include "base/GameUtils.h"
#include "base/SharedManager.h"
#include "base/Shell.h"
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

const char* wantedPictureSize() { return Dim::HD ? "HD" : "SD"; }

bool hasScheme(const std::string& address) { return address.find("://") != address.npos; }
bool isLocalFile(const std::string& address) { return address.starts_with("file:"); }

// Returns a complete URL. The settings can also contain the path of a file that is shipped with the game.
std::string urlFromSettings(const std::string& address) {
    return address.empty() || hasScheme(address) ? address : rt::fileUrl(rt::programFiles().root() + "/" + address);
}
// Returns a complete URL. A downloaded configuration can only contain addresses of web servers, never paths of local files.
std::string urlFromConfiguration(const std::string& address) {
    return address.starts_with("http://") || address.starts_with("https://") ? address : "http://" + address;
}

std::string encodedPath(const std::string& path) {
    std::string result;
    for (std::size_t from = 0; from <= path.size();) {
        const std::size_t slash = std::min(path.find('/', from), path.size());
        result += rt::urlEncode(std::string_view(path).substr(from, slash - from)) + (slash < path.size() ? "/" : "");
        from = slash + 1;
    }
    return result;
}

std::string configurationQuery() {
    return "?v=" + std::to_string(std::llround(rt::wallClock() / Timestamp::HOUR)) + AssetsLoader::hostSettings().configQuery;
}
// Returns a URL query that contains the time when the game was started. This way, the host's file list never comes from a cache.
const std::string& hostFileListQuery() {
    static const std::string query =
        "?rev=" + std::to_string(std::int64_t(rt::wallClock() * 1000 / 7200 - 100000)) + VersionGame::getVersion();
    return query;
}

} // namespace

AssetUpdate::CachedResults& AssetUpdate::cachedResults() {
    static std::unique_ptr<CachedResults> known;
    if (!known) {
        known = std::make_unique<CachedResults>();
        rt::app().on(rt::App::EXITING, known.get(), [] { known = nullptr; });
    }
    return *known;
}

void AssetUpdate::start() {
    removeAssetsOfOtherVersion();
    zip_.dispatcher.on(ZipManager::ZIP_COMPLETE, this, &AssetUpdate::onUnpacked);
    zip_.dispatcher.on(ZipManager::ZIP_ERROR, this, &AssetUpdate::onZipError);
    zip_.dispatcher.on(ZipManager::DISK_FULL, this, &AssetUpdate::onDiskFull);
    pingConfigurations();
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
    return hasInstalledFileList() && SharedManager::getSetting(SharedManager::KEY_COOKIES, SharedManager::VERSION_GAME).text() ==
                                         VersionGame::appVersionString();
}

std::string AssetUpdate::unwritableFolder() {
    return isComplete() ? std::string() : rt::findUnwritableFolder(rt::storage().root(), assetFolder);
}

bool AssetUpdate::hasWantedPictureSize() {
    // Old versions of the game have not stored the size of the installed pictures. Use the name of the pictures' folder instead.
    const char* const onDisk = rt::storage().exists(std::string(assetFolder) + "/SD") ? "SD" : "HD";
    const std::string noted = SharedManager::getSetting(SharedManager::KEY_COOKIES, installedPictureSizeKey).text();
    return (noted.empty() ? onDisk : noted) == wantedPictureSize();
}

void AssetUpdate::closeAlert() {
    if (std::exchange(isNoConnectionAlertShown_, false)) rt::device().systemServices->closeAlerts();
}

void AssetUpdate::showNoConnectionAlert(const char* message, std::function<void()> answered) {
    progressView_.setStatusText("Waiting for connection");
    if (std::exchange(isNoConnectionAlertShown_, true)) return;
    rt::device().systemServices->showAlert("No connection", message, {"OK"}, this, [this, answered = std::move(answered)](int) {
        isNoConnectionAlertShown_ = false;
        if (answered && !isFinished_) answered();
    });
}

// -- choosing the host and checking the internet connection

void AssetUpdate::pingConfigurations() {
    const auto& settings = AssetsLoader::hostSettings();
    for (const std::string& address : {urlFromSettings(settings.configAddress), urlFromSettings(settings.backupConfigAddress)})
        ping(address);
    if (pings_.empty()) waitForConfiguration(); // both addresses in the settings are empty
}

void AssetUpdate::ping(const std::string& address) {
    if (address.empty()) { // the settings contain no address for this configuration
        cachedResults().isReachable[address] = false;
        return;
    }
    auto& probe = pings_[address] =
        std::make_unique<rt::ReachabilityMonitor>(address, networkTimeout, [this, address](bool reachable) {
            const bool isMain = address == urlFromSettings(AssetsLoader::hostSettings().configAddress);
            if (!reachable || !isMain || hasChosenConfiguration_) return;
            cachedResults().isReachable[address] = true;
            chooseConfiguration(address);
        });
    probe->setIdleTimeout(networkTimeout);
    if (isLocalFile(address)) probe->allowFileUrl();
    probe->start();
    rt::timers().afterMilliseconds(networkTimeout, this, [this, address] {
        const auto ended = pings_.find(address);
        if (ended == pings_.end()) return;
        const bool reachable = ended->second->isReachable();
        pings_.erase(ended);
        recordPing(address, reachable);
    });
}

void AssetUpdate::recordPing(const std::string& address, bool reachable) {
    auto& answers = cachedResults().isReachable;
    answers[address] = reachable;
    const std::string main = urlFromSettings(AssetsLoader::hostSettings().configAddress),
                      backup = urlFromSettings(AssetsLoader::hostSettings().backupConfigAddress);
    if (hasChosenConfiguration_ || isFinished_ || !pings_.empty()) return;
    if (answers[main])
        chooseConfiguration(main);
    else if (answers[backup])
        chooseConfiguration(backup);
    else
        waitForConfiguration();
}

void AssetUpdate::chooseConfiguration(const std::string& address) {
    hasChosenConfiguration_ = true;
    cachedResults().networkCheckUrl = address;
    rt::app().on(rt::App::ACTIVATE, this, &AssetUpdate::checkNetwork);
    checkNetwork();
}

void AssetUpdate::waitForConfiguration() {
    if (isComplete()) return finish();
    const auto& settings = AssetsLoader::hostSettings();
    Log::w("[AssetsLoader] The game cannot start yet, because \"assets.config\" cannot be reached ::",
           rt::withoutQuery(settings.configAddress), rt::withoutQuery(settings.backupConfigAddress));
    showNoConnectionAlert("You must be connected to the internet when launching the game for the first time.", [this] {
        cachedResults().isReachable.clear();
        pingConfigurations();
    });
}

// Checks the internet connection. If there is a connection, starts or continues the update. onWatchdogTimer() calls this function
// again every five seconds until the update has finished.
void AssetUpdate::checkNetwork() {
    if (isFinished_ || waitsForDiskSpace_) return;
    stopNetworkChecks();
    networkCheckSucceeded_ = false;
    const std::string& address = cachedResults().networkCheckUrl;
    networkCheck_ = std::make_unique<rt::ReachabilityMonitor>(address, networkTimeout,
                                                              [this](bool reachable) { onNetworkChecked(reachable); });
    networkCheck_->setIdleTimeout(networkTimeout);
    if (isLocalFile(address)) networkCheck_->allowFileUrl();
    networkCheck_->start();
    watchdogTimer_ = rt::timers().afterMilliseconds(networkTimeout, this, [this] { onWatchdogTimer(); });
}

void AssetUpdate::stopNetworkChecks() {
    rt::timers().cancel(watchdogTimer_);
    if (networkCheck_) networkCheck_->stop();
}

void AssetUpdate::onNetworkChecked(bool reachable) {
    if (!reachable || networkCheckSucceeded_)
        return; // `networkCheckSucceeded_`: an earlier call has already reported that there is a connection
    networkCheckSucceeded_ = true;
    if (!isStageRunning_ && retryTimer_ == 0) startNextStage();
}

void AssetUpdate::onWatchdogTimer() {
    // A running download can delay the response to the connection check. So also check whether the update still makes progress.
    const bool stuck =
        request_ != 0 ? rt::gameMilliseconds() - lastDataTime_ >= networkTimeout : !isStageRunning_ && archiveIndex_ == 0;
    if (!networkCheckSucceeded_ && stuck) {
        rt::http().cancel(request_);
        isStageRunning_ = false;
        waitNetwork();
    }
    checkNetwork();
}

void AssetUpdate::waitNetwork() {
    if (isComplete()) return finish();
    showNoConnectionAlert("Check network connection.", [this] { checkNetwork(); });
}

// -- stages

void AssetUpdate::startNextStage() {
    isStageRunning_ = true;
    if (!cachedResults().config.isRecord())
        requestConfiguration();
    else if (!cachedResults().hostFileList)
        requestHostFileList();
    else if (!installedFileList_)
        readInstalledFileList();
    else if (archives_.empty())
        createUpdateList();
    else
        requestArchive();
}

void AssetUpdate::sendRequest(const std::string& address, void (AssetUpdate::*next)(const std::string& body),
                              rt::Http::ProgressCallback progress) {
    rt::HttpRequest request;
    request.url = address;
    request.allowFileUrl = isLocalFile(address);
    lastDataTime_ = rt::gameMilliseconds();
    request_ = rt::http().send(
        std::move(request), this,
        [this, next](const rt::HttpResult& result) {
            request_ = 0;
            if (isFinished_) return;
            if (result.ok && result.status == 200) return (this->*next)(result.body);
            Log::e("[AssetsLoader] A request failed ::", result.status, result.error);
            onFailed();
        },
        [this, progress = std::move(progress)](double received, double total) {
            lastDataTime_ = rt::gameMilliseconds();
            lastDownloadSize_ = total;
            if (progress) progress(received, total);
        });
}

void AssetUpdate::onFailed() {
    isStageRunning_ = false;
    if (!isComplete()) showNoConnectionAlert("You must be connected to the internet.");
    retryLater();
}

// Tries again after a failure. The first retry comes immediately, and the delay before each further retry doubles.
void AssetUpdate::retryLater() {
    // After two failures, start with the installed assets. A broken host must not prevent the player from playing.
    if (failureCount_ > 0 && isComplete()) return finish();
    const double pause = failureCount_ == 0 ? 0 : std::min(maxRetryDelay, firstRetryDelay * std::pow(2, failureCount_ - 1));
    ++failureCount_;
    rt::timers().cancel(retryTimer_);
    retryTimer_ = rt::timers().afterMilliseconds(pause, this, [this] {
        retryTimer_ = 0;
        checkNetwork();
    });
}

void AssetUpdate::requestConfiguration() {
    const auto& settings = AssetsLoader::hostSettings();
    const std::string main = urlFromSettings(settings.configAddress);
    configurationUrl_ = cachedResults().isReachable[main] ? main : urlFromSettings(settings.backupConfigAddress);
    sendRequest(configurationUrl_ + configurationQuery(), &AssetUpdate::onConfiguration);
}

void AssetUpdate::onConfiguration(const std::string& body) {
    const rt::Value config = rt::json::parse(body).value_or(rt::Value());
    if (!config.isRecord()) {
        Log::e("[AssetsLoader] The configuration is damaged");
        return onFailed();
    }
    cachedResults().config = config;
    failureCount_ = 0;
    if (const std::string probe = config["internet_static"].text(); !probe.empty())
        cachedResults().networkCheckUrl = urlFromConfiguration(probe);
    Shell::get().onRemoteConfig(ServerConfig::isTrusted(configurationUrl_) ? ServerConfig::settingsUpdatedWith(config)
                                                                           : ServerConfig::settings());
    Shell::get().onLoadingStep("config_json_loaded");

    const bool fromMain = configurationUrl_ == urlFromSettings(AssetsLoader::hostSettings().configAddress);
    const std::string host = config[fromMain ? "update" : "update_backup"].text();
    cachedResults().hostUrl =
        host.empty() ? urlFromSettings(AssetsLoader::hostSettings().defaultHostAddress) : urlFromConfiguration(host);
    requestHostFileList();
}

std::string AssetUpdate::assetFolderUrl() const {
    const auto& settings = AssetsLoader::hostSettings();
    const std::string directory = VersionGame::getVersion() < settings.directoryMinVersion ? "" : settings.directory;
    return cachedResults().hostUrl + "/" + directory + "/" + settings.buildDirectory + "/AND_" + wantedPictureSize() + "/";
}

void AssetUpdate::requestHostFileList() {
    sendRequest(assetFolderUrl() + AssetVersions::FILE_NAME + hostFileListQuery(), &AssetUpdate::onHostFileList);
}

void AssetUpdate::onHostFileList(const std::string& body) {
    cachedResults().hostFileList = AssetVersions::parse(body);
    if (!cachedResults().hostFileList) {
        Log::e("[AssetsLoader] The host's file list is damaged");
        return onFailed();
    }
    cachedResults().hostFileListXml = body;
    failureCount_ = 0;
    readInstalledFileList();
}

void AssetUpdate::readInstalledFileList() {
    if (const auto xml = rt::storage().read(AssetVersions::FILE_NAME)) installedFileList_ = AssetVersions::parse(*xml);
    fileSync_ = installedFileList_ ? rt::Files::Sync::Now : rt::Files::Sync::Later;
    if (!installedFileList_) {
        Shell::get().onFirstLaunch();
        installedFileList_.emplace();
    } else if (!hasWantedPictureSize()) {
        installedFileList_.emplace(); // download everything, because the installed pictures have the wrong size
    }
    createUpdateList();
}

void AssetUpdate::createUpdateList() {
    archives_ = cachedResults().hostFileList->archivesChangedSince(*installedFileList_);
    if (archives_.empty()) return saveHostFileList();
    if (installedFileList_->listVersion() != AssetVersions().listVersion()) Shell::get().onLoadingStep("loading_asset_updates");
    requestArchive();
}

void AssetUpdate::requestArchive() {
    if (archiveIndex_ == archives_.size()) {
        if (isUnpackingShown_) Shell::get().onLoadingStep("unpacking_zips_complete");
        return saveHostFileList();
    }
    if (!GameUtils::isAvailableStorageSpace(std::int64_t(lastDownloadSize_), diskSpaceAlertCallback())) return waitForDiskSpace();
    sendRequest(assetFolderUrl() + encodedPath(archives_[archiveIndex_]) + "?" +
                    rt::urlEncode(cachedResults().hostFileList->listVersion()),
                &AssetUpdate::onArchive, [this](double received, double total) { onProgress(received, total); });
}

void AssetUpdate::onProgress(double received, double total) {
    const double part = total > 0 ? received / total : 0; // `total` is 0 if the host does not send the size of the archive
    const double progress = std::min(100.0, (double(archiveIndex_) + part) / double(archives_.size()) * 100);
    isStageRunning_ = true;
    progressView_.setStatusText("Downloading updates");
    progressView_.setProgressText(int(std::ceil(progress)));
    progressView_.setProgress(std::max(1, int(progress)));
    for (const int step : trackedProgressSteps)
        if (progress >= step && reportedProgress_ < step)
            Shell::get().onLoadingStep("dowloading_zips", std::to_string(reportedProgress_ = step));
}

void AssetUpdate::onArchive(const std::string& body) {
    onProgress(1, 1);
    if (progressView_.progress() == 100) {
        progressView_.setStatusText("Unpacking updates");
        Shell::get().onLoadingStep("unpacking_zips");
        isUnpackingShown_ = true;
    }
    const auto done = [this](bool written) {
        if (written) return zip_.setupZip(archives_[archiveIndex_], fileSync_);
        Log::e("[AssetsLoader] An archive cannot be written");
        onDiskFull();
    };
    rt::storage().writeLater(archives_[archiveIndex_], body, this, done, fileSync_);
}

void AssetUpdate::onUnpacked() {
    zip_.deleteZip();
    closeAlert();
    failureCount_ = 0;
    ++archiveIndex_;
    requestArchive();
}

// Called if the downloaded archive is damaged. Deletes the archive and downloads it again.
void AssetUpdate::onZipError() {
    Shell::get().onLoadingStep("zip_error");
    removeArchive();
    isStageRunning_ = false;
    retryLater();
}

void AssetUpdate::onDiskFull() {
    removeArchive();
    askForDiskSpace();
}

void AssetUpdate::removeArchive() {
    // Remove only a file, never a folder. For a folder, size() returns -1.
    if (rt::storage().size(archives_[archiveIndex_]) >= 0) rt::storage().remove(archives_[archiveIndex_]);
}

void AssetUpdate::saveHostFileList() {
    rt::storage().writeLater(AssetVersions::FILE_NAME, cachedResults().hostFileListXml, this, [this](bool written) {
        isUpToDate_ = true;
        if (!written) return askForDiskSpace(); // without this file, the next start would download everything again
        SharedManager::setSetting(SharedManager::KEY_COOKIES, installedPictureSizeKey, wantedPictureSize());
        finish();
    });
}

// Called if a file could not be written, usually because the disk is full or the player's disk quota is used up.
void AssetUpdate::askForDiskSpace() {
    if (isComplete()) return finish();
    StorageAlerts::showDiskFull(std::int64_t(lastDownloadSize_) + GameUtils::STORAGE_RESERVE, diskSpaceAlertCallback());
    waitForDiskSpace();
}

void AssetUpdate::waitForDiskSpace() {
    isStageRunning_ = false;
    waitsForDiskSpace_ = true;
    stopNetworkChecks();
    Shell::get().onLoadingStep("error_no_space");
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

void AssetUpdate::finish() {
    if (std::exchange(isFinished_, true)) return;
    closeAlert();
    if (!isUpToDate_ && !hasWantedPictureSize()) {
        Log::add("[AssetsLoader] The pictures in", wantedPictureSize(), "are not available; using the installed pictures");
        DimensionManager::setHD(!Dim::HD);
    }
    progressView_.setStatusText("Load game");
    progressView_.setProgress(100);
    zip_.clearZip();
    rt::http().cancel(request_);
    stopNetworkChecks();
    pings_.clear();
    SharedManager::setSetting(SharedManager::KEY_COOKIES, SharedManager::VERSION_GAME, VersionGame::appVersionString());
    SharedManager::flushData(); // at the next start, isComplete() needs the stored version
    rt::app().off(rt::App::ACTIVATE, this, &AssetUpdate::checkNetwork);
    onFinished_();
}

} // namespace hollyfen
