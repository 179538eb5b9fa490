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
constexpr double timeout = 5000;
constexpr double firstPause = 1000, longestPause = 60'000; // shortest and longest delay before a retry, in milliseconds
constexpr const char* assetFolder = "android";
constexpr int steps[] = {20, 40, 60, 80, 100}; // the download progress is reported to the statistics at these percentages

constexpr const char* installedSizeKey = "assetSize"; // setting that stores the size of the installed pictures: "HD" or "SD"

const char* wantedSize() { return Dim::HD ? "HD" : "SD"; }

bool hasScheme(const std::string& address) { return address.find("://") != address.npos; }
bool isBeside(const std::string& address) { return address.starts_with("file:"); }

// Returns a complete URL. The settings can also contain the path of a file that is shipped with the game.
std::string ofSettings(const std::string& address) {
    return address.empty() || hasScheme(address) ? address : rt::fileUrl(rt::bundle().root() + "/" + address);
}
// Returns a complete URL. A downloaded configuration can only contain addresses of web servers, never paths of local files.
std::string ofConfiguration(const std::string& address) {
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

std::string hourQuery() {
    return "?v=" + std::to_string(std::llround(rt::wallClock() / Timestamp::HOUR)) + AssetsLoader::settings().configQuery;
}
// Returns a URL query that contains the time when the game was started. This way, the host's file list never comes from a cache.
const std::string& listQuery() {
    static const std::string query =
        "?rev=" + std::to_string(std::int64_t(rt::wallClock() * 1000 / 7200 - 100000)) + VersionGame::getVersion();
    return query;
}

} // namespace

AssetUpdate::Known& AssetUpdate::known() {
    static std::unique_ptr<Known> known;
    if (!known) {
        known = std::make_unique<Known>();
        rt::app().on(rt::App::EXITING, known.get(), [] { known = nullptr; });
    }
    return *known;
}

void AssetUpdate::start() {
    removeOtherVersion();
    zip_.dispatcher.on(ZipManager::ZIP_COMPLETE, this, &AssetUpdate::onUnpacked);
    zip_.dispatcher.on(ZipManager::ZIP_ERROR, this, &AssetUpdate::onZipError);
    zip_.dispatcher.on(ZipManager::DISK_FULL, this, &AssetUpdate::onDiskFull);
    pingConfigurations();
}

void AssetUpdate::removeOtherVersion() {
    const std::string installed = SharedManager::getSetting(SharedManager::KEY_COOKIES, SharedManager::VERSION_GAME).text();
    if (installed.empty() || installed == VersionGame::appVersionString()) return;
    Log::add("[AssetsLoader] Deleting the assets of version", installed);
    rt::storage().remove(AssetVersions::FILE_NAME);
    rt::storage().remove(assetFolder);
}

bool AssetUpdate::hasLocalList() {
    const auto list = rt::storage().read(AssetVersions::FILE_NAME);
    return list && AssetVersions::parse(*list);
}

bool AssetUpdate::isComplete() {
    return hasLocalList() && SharedManager::getSetting(SharedManager::KEY_COOKIES, SharedManager::VERSION_GAME).text() ==
                                 VersionGame::appVersionString();
}

std::string AssetUpdate::unwritableFolder() {
    return isComplete() ? std::string() : rt::unwritableFolder(rt::storage().root(), assetFolder);
}

bool AssetUpdate::hasWantedSize() {
    // Old versions of the game have not stored the size of the installed pictures. Use the name of the pictures' folder instead.
    const char* const onDisk = rt::storage().exists(std::string(assetFolder) + "/SD") ? "SD" : "HD";
    const std::string noted = SharedManager::getSetting(SharedManager::KEY_COOKIES, installedSizeKey).text();
    return (noted.empty() ? onDisk : noted) == wantedSize();
}

void AssetUpdate::closeAlert() {
    if (std::exchange(alerted_, false)) rt::device().systemServices->closeAlerts();
}

void AssetUpdate::alert(const char* message, std::function<void()> answered) {
    picture_.setInfo("Waiting for connection");
    if (std::exchange(alerted_, true)) return;
    rt::device().systemServices->alert("No connection", message, {"OK"}, this, [this, answered = std::move(answered)](int) {
        alerted_ = false;
        if (answered && !finished_) answered();
    });
}

// -- choosing the host and checking the internet connection

void AssetUpdate::pingConfigurations() {
    const auto& settings = AssetsLoader::settings();
    for (const std::string& address : {ofSettings(settings.config), ofSettings(settings.configBackup)}) ping(address);
    if (pings_.empty()) waitForConfiguration(); // both addresses in the settings are empty
}

void AssetUpdate::ping(const std::string& address) {
    if (address.empty()) { // the settings contain no address for this configuration
        known().reachable[address] = false;
        return;
    }
    auto& probe = pings_[address] = std::make_unique<rt::Reachability>(address, timeout, [this, address](bool reachable) {
        const bool isMain = address == ofSettings(AssetsLoader::settings().config);
        if (!reachable || !isMain || chosen_) return;
        known().reachable[address] = true;
        choose(address);
    });
    probe->setIdleTimeout(timeout);
    if (isBeside(address)) probe->allowFile();
    probe->start();
    rt::timers().after(timeout, this, [this, address] {
        const auto ended = pings_.find(address);
        if (ended == pings_.end()) return;
        const bool reachable = ended->second->reachable();
        pings_.erase(ended);
        recordPing(address, reachable);
    });
}

void AssetUpdate::recordPing(const std::string& address, bool reachable) {
    auto& answers = known().reachable;
    answers[address] = reachable;
    const std::string main = ofSettings(AssetsLoader::settings().config),
                      backup = ofSettings(AssetsLoader::settings().configBackup);
    if (chosen_ || finished_ || !pings_.empty()) return;
    if (answers[main])
        choose(main);
    else if (answers[backup])
        choose(backup);
    else
        waitForConfiguration();
}

void AssetUpdate::choose(const std::string& address) {
    chosen_ = true;
    known().probeAddress = address;
    rt::app().on(rt::App::ACTIVATE, this, &AssetUpdate::checkNetwork);
    checkNetwork();
}

void AssetUpdate::waitForConfiguration() {
    if (isComplete()) return finish();
    const auto& settings = AssetsLoader::settings();
    Log::w("[AssetsLoader] The game cannot start yet, because \"assets.config\" cannot be reached ::",
           rt::withoutQuery(settings.config), rt::withoutQuery(settings.configBackup));
    alert("You must be connected to the internet when launching the game for the first time.", [this] {
        known().reachable.clear();
        pingConfigurations();
    });
}

// Checks the internet connection. If there is a connection, starts or continues the update. onWatchdog() calls this function
// again every five seconds until the update has finished.
void AssetUpdate::checkNetwork() {
    if (finished_ || waitsForSpace_) return;
    stopWatching();
    probed_ = false;
    const std::string& address = known().probeAddress;
    probe_ = std::make_unique<rt::Reachability>(address, timeout, [this](bool reachable) { onProbe(reachable); });
    probe_->setIdleTimeout(timeout);
    if (isBeside(address)) probe_->allowFile();
    probe_->start();
    watchdog_ = rt::timers().after(timeout, this, [this] { onWatchdog(); });
}

void AssetUpdate::stopWatching() {
    rt::timers().cancel(watchdog_);
    if (probe_) probe_->stop();
}

void AssetUpdate::onProbe(bool reachable) {
    if (!reachable || probed_) return; // `probed_`: an earlier call has already reported that there is a connection
    probed_ = true;
    if (!loading_ && pause_ == 0) loadMissingPiece();
}

void AssetUpdate::onWatchdog() {
    // A running download can delay the response to the connection check. So also check whether the update still makes progress.
    const bool stuck = request_ != 0 ? rt::milliseconds() - lastByte_ >= timeout : !loading_ && index_ == 0;
    if (!probed_ && stuck) { // there is no internet connection
        rt::http().cancel(request_);
        loading_ = false;
        waitNetwork();
    }
    checkNetwork();
}

void AssetUpdate::waitNetwork() {
    if (isComplete()) return finish();
    alert("Check network connection.", [this] { checkNetwork(); });
}

// -- stages

void AssetUpdate::loadMissingPiece() {
    loading_ = true;
    if (!known().config.isRecord())
        requestConfiguration();
    else if (!known().server)
        requestServerList();
    else if (!local_)
        readLocalList();
    else if (archives_.empty())
        createUpdateList();
    else
        requestArchive();
}

void AssetUpdate::request(const std::string& address, void (AssetUpdate::*next)(const std::string& body),
                          rt::Http::Progress progress) {
    rt::HttpRequest request;
    request.url = address;
    request.allowFile = isBeside(address);
    lastByte_ = rt::milliseconds();
    request_ = rt::http().send(
        std::move(request), this,
        [this, next](const rt::HttpResult& result) {
            request_ = 0;
            if (finished_) return;
            if (result.ok && result.status == 200) return (this->*next)(result.body);
            Log::e("[AssetsLoader] A request failed ::", result.status, result.error);
            failed();
        },
        [this, progress = std::move(progress)](double received, double total) {
            lastByte_ = rt::milliseconds();
            transferSize_ = total;
            if (progress) progress(received, total);
        });
}

void AssetUpdate::failed() {
    loading_ = false;
    if (!isComplete()) alert("You must be connected to the internet.");
    resumeLater();
}

// Tries again after a failure. The first retry comes immediately, and the delay before each further retry doubles.
void AssetUpdate::resumeLater() {
    // After two failures, start with the installed assets. A broken host must not prevent the player from playing.
    if (failures_ > 0 && isComplete()) return finish();
    const double pause = failures_ == 0 ? 0 : std::min(longestPause, firstPause * std::pow(2, failures_ - 1));
    ++failures_;
    rt::timers().cancel(pause_);
    pause_ = rt::timers().after(pause, this, [this] {
        pause_ = 0;
        checkNetwork();
    });
}

void AssetUpdate::requestConfiguration() {
    const auto& settings = AssetsLoader::settings();
    const std::string main = ofSettings(settings.config);
    source_ = known().reachable[main] ? main : ofSettings(settings.configBackup);
    request(source_ + hourQuery(), &AssetUpdate::onConfiguration);
}

void AssetUpdate::onConfiguration(const std::string& body) {
    const rt::Value config = rt::json::parse(body).value_or(rt::Value());
    if (!config.isRecord()) {
        Log::e("[AssetsLoader] The configuration is damaged");
        return failed();
    }
    known().config = config;
    failures_ = 0;
    if (const std::string probe = config["internet_static"].text(); !probe.empty()) known().probeAddress = ofConfiguration(probe);
    Shell::get().onRemoteConfig(ServerConfig::trusts(source_) ? ServerConfig::with(config) : ServerConfig::settings());
    Shell::get().onLoadingStep("config_json_loaded");

    const bool fromMain = source_ == ofSettings(AssetsLoader::settings().config);
    const std::string host = config[fromMain ? "update" : "update_backup"].text();
    known().base = host.empty() ? ofSettings(AssetsLoader::settings().base) : ofConfiguration(host);
    requestServerList();
}

std::string AssetUpdate::folderOfDevice() const {
    const auto& settings = AssetsLoader::settings();
    const std::string directory = VersionGame::getVersion() < settings.directorySince ? "" : settings.directory;
    return known().base + "/" + directory + "/" + settings.build + "/AND_" + wantedSize() + "/";
}

void AssetUpdate::requestServerList() {
    request(folderOfDevice() + AssetVersions::FILE_NAME + listQuery(), &AssetUpdate::onServerList);
}

void AssetUpdate::onServerList(const std::string& body) {
    known().server = AssetVersions::parse(body);
    if (!known().server) {
        Log::e("[AssetsLoader] The host's file list is damaged");
        return failed();
    }
    known().serverXml = body;
    failures_ = 0;
    readLocalList();
}

void AssetUpdate::readLocalList() {
    if (const auto xml = rt::storage().read(AssetVersions::FILE_NAME)) local_ = AssetVersions::parse(*xml);
    sync_ = local_ ? rt::Files::Sync::Now : rt::Files::Sync::WithNext;
    if (!local_) {
        Shell::get().onFirstLaunch();
        local_.emplace();
    } else if (!hasWantedSize()) {
        local_.emplace(); // download everything, because the installed pictures have the wrong size
    }
    createUpdateList();
}

void AssetUpdate::createUpdateList() {
    archives_ = known().server->changedSince(*local_);
    if (archives_.empty()) return saveServerList();
    if (local_->pack() != AssetVersions().pack()) Shell::get().onLoadingStep("loading_asset_updates");
    requestArchive();
}

void AssetUpdate::requestArchive() {
    if (index_ == archives_.size()) {
        if (unpackingShown_) Shell::get().onLoadingStep("unpacking_zips_complete");
        return saveServerList();
    }
    if (!GameUtils::isAvailableStorageSpace(std::int64_t(transferSize_), spaceAnswer())) return waitForSpace();
    request(folderOfDevice() + encodedPath(archives_[index_]) + "?" + rt::urlEncode(known().server->pack()),
            &AssetUpdate::onArchive, [this](double received, double total) { onProgress(received, total); });
}

void AssetUpdate::onProgress(double received, double total) {
    const double part = total > 0 ? received / total : 0; // `total` is 0 if the host does not send the size of the archive
    const double progress = std::min(100.0, (double(index_) + part) / double(archives_.size()) * 100);
    loading_ = true;
    picture_.setInfo("Downloading updates");
    picture_.setPercents(int(std::ceil(progress)));
    picture_.setProgress(std::max(1, int(progress)));
    for (const int step : steps)
        if (progress >= step && reportedProgress_ < step)
            Shell::get().onLoadingStep("dowloading_zips", std::to_string(reportedProgress_ = step));
}

void AssetUpdate::onArchive(const std::string& body) {
    onProgress(1, 1);
    if (picture_.progress() == 100) {
        picture_.setInfo("Unpacking updates");
        Shell::get().onLoadingStep("unpacking_zips");
        unpackingShown_ = true;
    }
    const auto done = [this](bool written) {
        if (written) return zip_.setupZip(archives_[index_], sync_);
        Log::e("[AssetsLoader] An archive cannot be written");
        onDiskFull();
    };
    rt::storage().writeLater(archives_[index_], body, this, done, sync_);
}

void AssetUpdate::onUnpacked() {
    zip_.deleteZip();
    closeAlert();
    failures_ = 0;
    ++index_;
    requestArchive();
}

// Called if the downloaded archive is damaged. Deletes the archive and downloads it again.
void AssetUpdate::onZipError() {
    Shell::get().onLoadingStep("zip_error");
    removeArchive();
    loading_ = false;
    resumeLater();
}

void AssetUpdate::onDiskFull() {
    removeArchive();
    askForSpace();
}

void AssetUpdate::removeArchive() {
    // Remove only a file, never a folder. For a folder, size() returns -1.
    if (rt::storage().size(archives_[index_]) >= 0) rt::storage().remove(archives_[index_]);
}

void AssetUpdate::saveServerList() {
    rt::storage().writeLater(AssetVersions::FILE_NAME, known().serverXml, this, [this](bool written) {
        upToDate_ = true;
        if (!written) return askForSpace(); // without this file, the next start would download everything again
        SharedManager::setSetting(SharedManager::KEY_COOKIES, installedSizeKey, wantedSize());
        finish();
    });
}

// Called if a file could not be written, usually because the disk is full or the player's disk quota is used up.
void AssetUpdate::askForSpace() {
    if (isComplete()) return finish();
    StorageAlerts::diskFull(std::int64_t(transferSize_) + GameUtils::STORAGE_RESERVE, spaceAnswer());
    waitForSpace();
}

void AssetUpdate::waitForSpace() {
    loading_ = false;
    waitsForSpace_ = true;
    stopWatching();
    Shell::get().onLoadingStep("error_no_space");
}

std::function<void()> AssetUpdate::spaceAnswer() {
    return [owner = rt::Weak(this)] {
        if (owner) owner->onOverStorageSpace();
    };
}

void AssetUpdate::onOverStorageSpace() {
    waitsForSpace_ = false;
    if (finished_) return;
    if (hasLocalList()) return finish(); // start the game with the installed assets
    checkNetwork();
}

void AssetUpdate::finish() {
    if (std::exchange(finished_, true)) return;
    closeAlert();
    if (!upToDate_ && !hasWantedSize()) {
        Log::add("[AssetsLoader] The pictures in", wantedSize(), "are not available; using the installed pictures");
        DimensionManager::setHD(!Dim::HD);
    }
    picture_.setInfo("Load game");
    picture_.setProgress(100);
    zip_.clearZip();
    rt::http().cancel(request_);
    stopWatching();
    pings_.clear();
    SharedManager::setSetting(SharedManager::KEY_COOKIES, SharedManager::VERSION_GAME, VersionGame::appVersionString());
    SharedManager::flushData(); // at the next start, isComplete() needs the stored version
    rt::app().off(rt::App::ACTIVATE, this, &AssetUpdate::checkNetwork);
    onFinished_();
}

} // namespace hollyfen
