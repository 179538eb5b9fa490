#include "Project.h"
#include "assets/AssetVersions.h"
#include "assets/AssetsLoader.h"
#include "base/Dim.h"
#include "base/SharedManager.h"
#include "drive/Driver.h"
#include "runtime/FullDisk.h"
#include "runtime/store/Files.h"
#include "world/AssetHost.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <memory>
#include <mutex>
#include <set>
#include <sys/stat.h>
#include <sys/syscall.h>

using namespace hollyfen;

namespace {

// Remembers which files are safely on the disk. The functions fdatasync() and syncfs() below add the files.
class Disk {
public:
    void markAsSynced(const std::string& file) {
        const std::lock_guard lock(mutex_);
        syncedFiles_.insert(fileVersion(file));
    }
    bool isSynced(const std::string& file) {
        const std::lock_guard lock(mutex_);
        return syncedFiles_.contains(fileVersion(file));
    }

private:
    // The inode number and the time of the last change. A new file can get the inode number of a deleted file.
    using FileVersion = std::array<long, 3>;
    static FileVersion fileVersion(const std::string& file) {
        struct stat facts {};
        stat(file.c_str(), &facts);
        return {long(facts.st_ino), facts.st_mtim.tv_sec, facts.st_mtim.tv_nsec};
    }
    std::mutex mutex_;
    std::set<FileVersion> syncedFiles_;
} disk;

std::vector<std::string> filesBelow(const std::string& folder) {
    std::vector<std::string> files;
    std::error_code none;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder, none))
        if (entry.is_regular_file()) files.push_back(entry.path());
    return files;
}

} // namespace

extern "C" int fdatasync(int file) {
    disk.markAsSynced("/proc/self/fd/" + std::to_string(file));
    return int(syscall(SYS_fdatasync, file));
}
extern "C" int syncfs(int file) noexcept {
    for (const std::string& each : filesBelow(rt::storage().rootFolder())) disk.markAsSynced(each);
    return int(syscall(SYS_syncfs, file));
}

namespace {

struct FakeProgressView : LoadingProgressView {
    std::vector<std::string> statusTexts;
    std::function<void()> onProgress;
    void setStatusText(const std::string& text) override {
        if (statusTexts.empty() || statusTexts.back() != text) statusTexts.push_back(text);
    }
    void setProgressText(int) override {}
    void setProgress(int) override {
        if (onProgress) onProgress();
    }
};

// Runs the asset update in the same way as the launcher. The tests can change the files on the host between two updates.
struct AssetUpdateTest : testing::Test, rt::CallbackOwner {
    AssetHost host;
    std::unique_ptr<drive::Driver> driver;
    FakeProgressView fakeView;
    int finishedUpdateCount = 0;
    bool hasLargeScreen = true; // a large screen needs the HD pictures
    std::string configurationUrl = host.url("/config.json"), backupUrl;
    const std::string folder = scratchPath("assets");

    AssetUpdateTest() {
        for (const char* name : {"A", "B", "C"}) publish(name, "1");
        host.publishArchiveList("p1");
    }
    ~AssetUpdateTest() override {
        driver = nullptr;
        std::filesystem::remove_all(folder);
    }

    void onEnd() { ++finishedUpdateCount; }
    void publish(const std::string& name, const std::string& version) {
        host.publishArchive(name + ".zip", version, AssetHost::createArchive("android/HD/" + name + ".xml", name + version));
    }
    // Restarts the game, starts the asset update, and runs the game for `seconds`.
    void start(double seconds = 5, rt::NetworkAccess network = rt::NetworkAccess::Loopback) {
        driver = nullptr;
        driver = std::make_unique<drive::Driver>();
        driver->options.renderMode = rt::Renderer::RenderMode::None;
        driver->options.storageFolder = folder;
        driver->network = network;
        driver->start();
        Dim::HD = hasLargeScreen;
        SharedManager::init();
        AssetsLoader::assetHostSettings() = {.configAddress = configurationUrl,
                                             .backupConfigAddress = backupUrl,
                                             .defaultHostAddress = host.url("/data"),
                                             .directory = "1.3.60",
                                             .minGameVersionForDirectory = "1",
                                             .buildDirectory = {},
                                             .configQuery = {}};
        finishedUpdateCount = 0;
        fakeView = {};
        AssetsLoader::dispatcher().on(AssetsLoader::ASSETS_LOADER_COMPLETE, this, &AssetUpdateTest::onEnd);
        AssetsLoader::startUpdate(fakeView);
        driver->run(seconds);
    }
    std::string lastAlertText() const {
        return driver->fakeDevice.systemServices->alerts.empty() ? "" : driver->fakeDevice.systemServices->alerts.back().message;
    }
    static std::string installedAsset(const std::string& name) {
        return rt::storage().read("android/HD/" + name + ".xml").value_or("missing");
    }
    std::vector<int> downloadCounts() {
        return {host.downloadCount("A.zip"), host.downloadCount("B.zip"), host.downloadCount("C.zip")};
    }
};

} // namespace

TEST_F(AssetUpdateTest, DownloadsOnlyChangedArchives) {
    start();
    EXPECT_EQ(finishedUpdateCount, 1);
    EXPECT_EQ(installedAsset("A") + installedAsset("B") + installedAsset("C"), "A1B1C1");
    EXPECT_EQ(fakeView.statusTexts, (std::vector<std::string>{"Downloading updates", "Unpacking updates", "Load game"}));
    EXPECT_FALSE(rt::storage().exists("A.zip"));

    SharedManager::flushData();
    start();
    EXPECT_EQ(downloadCounts(), (std::vector{1, 1, 1})) << "if nothing has changed, no archive must be downloaded again";

    publish("B", "2");
    start();
    EXPECT_EQ(installedAsset("B"), "B1") << "no archive must be downloaded while the version of the file list stays the same";
    const std::string list = host.publishArchiveList("p2");
    start();
    EXPECT_EQ(downloadCounts(), (std::vector{1, 2, 1}));
    EXPECT_EQ(installedAsset("B"), "B2");
    EXPECT_EQ(rt::storage().read("version.xml"), list);
}

TEST_F(AssetUpdateTest, OnlyUnfinishedArchiveIsDownloadedAgain) {
    host.truncateArchive("C.zip");
    start();
    EXPECT_EQ(finishedUpdateCount, 0);
    EXPECT_EQ(lastAlertText(), "You must be connected to the internet.");
    EXPECT_EQ(std::ranges::count(fakeView.statusTexts, "Unpacking updates"), 0) << "an incomplete archive must not be unpacked";

    const int tries = host.downloadCount("C.zip");
    publish("C", "1");
    driver->run(10);
    EXPECT_EQ(finishedUpdateCount, 1) << "the update must continue even if the player does not close the alert";
    EXPECT_EQ(lastAlertText(), "") << "the alert must close by itself when the update continues";
    EXPECT_EQ(installedAsset("C"), "C1");
    EXPECT_EQ(downloadCounts(), (std::vector{1, 1, tries + 1}));
}

// When the game starts offline, it relies on the local file list. So the listed files must be safely on the disk before the list.
TEST_F(AssetUpdateTest, InstalledAssetsSurviveAPowerCut) {
    for (const char* const pack : {"p1", "p2"}) { // "p1" is the first download, "p2" is an update
        for (const char* const name : {"A", "B", "C"}) publish(name, pack);
        host.publishArchiveList(pack);
        start(0);
        for (int frame = 0; frame < 60; ++frame, driver->run(1.0 / 60)) {
            if (!rt::storage().exists("version.xml")) continue;
            for (const std::string& file : filesBelow(folder + "/android"))
                ASSERT_TRUE(file.ends_with(".part") || disk.isSynced(file))
                    << file << " must be safely on the disk before the list; version " << pack << ", frame " << frame;
        }
        EXPECT_EQ(finishedUpdateCount, 1);
        EXPECT_EQ(installedAsset("A") + installedAsset("B") + installedAsset("C"),
                  "A" + std::string(pack) + "B" + pack + "C" + pack);
        SharedManager::flushData();
    }
}

TEST_F(AssetUpdateTest, OfflineStartNeedsAssetsOfCurrentGameVersion) {
    start(8, rt::NetworkAccess::Off);
    EXPECT_EQ(finishedUpdateCount, 0);
    EXPECT_EQ(lastAlertText(), "You must be connected to the internet when launching the game for the first time.");
    driver->setNetwork(rt::NetworkAccess::Loopback);
    driver->answerAlert("OK");
    driver->run(8);
    EXPECT_EQ(finishedUpdateCount, 1);

    SharedManager::flushData();
    start(5.5, rt::NetworkAccess::Off);
    EXPECT_EQ(finishedUpdateCount, 1);
    EXPECT_EQ(lastAlertText(), "");

    SharedManager::setSetting(SharedManager::KEY_COOKIES, SharedManager::VERSION_GAME, "1.3.59");
    SharedManager::flushData();
    start(5.5, rt::NetworkAccess::Off);
    EXPECT_EQ(finishedUpdateCount, 0);
    EXPECT_EQ(installedAsset("A"), "missing") << "the assets of a different version of the game must be deleted";
}

TEST_F(AssetUpdateTest, BrokenArchiveIsRetriedWithGrowingDelay) {
    const std::string good = AssetHost::createArchive("android/HD/B.xml", "B1");
    std::string flipped = good;
    flipped[good.find("B1", good.find("B.xml"))] ^= 1;
    const std::string broken[] = {"<html>sorry</html>",
                                  good.substr(0, good.size() / 2),
                                  flipped,
                                  AssetHost::createArchive("android/../../evil.txt", "x"),
                                  AssetHost::createArchive("/tmp/evil.txt", "x"),
                                  AssetHost::createArchive("log.txt", "x"),
                                  AssetHost::createArchive("android/a\\b.txt", "x")};
    int before = 0;
    for (const std::string& bytes : broken) {
        host.publishArchive("B.zip", "1", bytes);
        std::filesystem::remove_all(folder);
        start(60);
        EXPECT_EQ(finishedUpdateCount, 0) << "the update must not finish with this broken archive: " << bytes;
        EXPECT_FALSE(rt::storage().exists("version.xml"));
        EXPECT_FALSE(std::filesystem::exists(folder + "/../evil.txt"));
        const int tries = host.downloadCount("B.zip") - std::exchange(before, host.downloadCount("B.zip"));
        EXPECT_GE(tries, 4) << "the game must download this archive at least 4 times in a minute: " << bytes;
        EXPECT_LE(tries, 9) << "the game must download this archive at most 9 times in a minute: " << bytes;
    }
    publish("B", "1");
    driver->run(61);
    EXPECT_EQ(finishedUpdateCount, 1);
}

TEST_F(AssetUpdateTest, UpdateIsRetriedUntilTheResponseIsValid) {
    struct {
        const char* path;
        const char* body;
        const char* status;
    } constexpr cases[] = {{"/config.json", "<html>", "200 OK"},
                           {"/data/1.3.60//AND_HD/version.xml", "no list", "200 OK"},
                           {"/data/1.3.60//AND_HD/version.xml", "<data><version v=\"p1\"/></data>", "503 Busy"}};
    for (const auto& bad : cases) {
        std::filesystem::remove_all(folder);
        host.serve(bad.path, bad.body, bad.status);
        start();
        EXPECT_EQ(finishedUpdateCount, 0) << "the update must not finish without a valid " << bad.path;
        EXPECT_EQ(lastAlertText(), "You must be connected to the internet.") << "after an invalid response for " << bad.path;
        EXPECT_EQ(driver->fakeDevice.systemServices->alerts.size(), 1u);
        host.serve("/config.json", "{}");
        host.publishArchiveList("p1");
        driver->run(20);
        EXPECT_EQ(finishedUpdateCount, 1) << "the update must finish when " << bad.path << " is valid again";
    }
}

TEST_F(AssetUpdateTest, InstalledGameStartsIfAssetServerFails) {
    start();
    const auto installed = rt::storage().read("version.xml");
    const std::pair<const char*, std::function<void()>> faults[] = {
        {"login page instead of the configuration", [this] { host.serve("/config.json", "<html>Welcome to our hotel</html>"); }},
        {"empty configuration", [this] { host.serve("/config.json", "", "204 No Content"); }},
        {"missing file list", [this] { host.serve("/data/1.3.60//AND_HD/version.xml", "", "503 Busy"); }},
        {"truncated archive", [this] { host.truncateArchive("B.zip"); }},
        {"web page instead of an archive", [this] { host.publishArchive("B.zip", "2", "<html>sorry</html>"); }},
        {"no address for the configuration", [this] { configurationUrl = ""; }}};
    for (const auto& [name, cause] : faults) {
        host.serve("/config.json", "{}");
        publish("B", "2");
        host.publishArchiveList("p2");
        cause();
        start(2);
        EXPECT_EQ(finishedUpdateCount, 1) << "the game must start despite this fault: " << name;
        EXPECT_EQ(std::ranges::count(fakeView.statusTexts, "Waiting for connection"), 0) << "fault: " << name;
        EXPECT_EQ(rt::storage().read("version.xml"), installed) << "fault: " << name;
    }
}

// Simulates a disk quota: the disk has free space, but the operating system does not let the player use it.
TEST_F(AssetUpdateTest, FullDiskAlertRepeatsUntilAssetsAreInstalled) {
    host.publishArchive("B.zip", "1", AssetHost::createArchive("android/HD/B.xml", std::string(10'000, 'B')));
    const struct {
        const char* file;
        std::string pack;
        int longest;
    } cases[] = {
        {"an archive", "p1", 50}, {"a file from an archive", "p2", 5'000}, {"the file list", std::string(20'000, 'p'), 15'000}};
    for (const auto& [file, pack, longest] : cases) {
        std::filesystem::remove_all(folder);
        host.publishArchiveList(pack);
        {
            const FullDisk disk{rlim_t(longest)};
            start();
            for (int tries = 0; tries < 2; ++tries, driver->run(10)) {
                EXPECT_EQ(finishedUpdateCount, 0) << "the update must wait, because there is no space for " << file;
                EXPECT_TRUE(lastAlertText().starts_with("To work correctly")) << "wrong alert: " << lastAlertText();
                driver->answerAlert("Refresh");
            }
        }
        driver->answerAlert("Refresh");
        driver->run(10);
        EXPECT_EQ(finishedUpdateCount, 1) << "the update must finish when there is space for " << file;
        EXPECT_EQ(installedAsset("A") + installedAsset("B") + installedAsset("C"), "A1" + std::string(10'000, 'B') + "C1");
        EXPECT_TRUE(rt::storage().exists("version.xml"));
    }
    SharedManager::flushData();
    publish("A", "2");
    host.publishArchiveList("p3");
    const FullDisk disk;
    start();
    EXPECT_EQ(finishedUpdateCount, 1) << "the game must start with the installed assets if there is no space for an update";
}

TEST_F(AssetUpdateTest, SmallScreenUsesHdPicturesUntilSdPicturesAreAvailable) {
    start();
    hasLargeScreen = false;
    start(); // the host has no pictures for small screens yet
    EXPECT_EQ(finishedUpdateCount, 1);
    EXPECT_TRUE(Dim::HD);

    const std::string small = "/data/1.3.60//AND_SD/";
    host.serve(small + "version.xml", R"(<data><version v="p1"><file name="A.zip" v="1"/></version></data>)");
    host.serve(small + "A.zip", AssetHost::createArchive("android/SD/A.xml", "small"));
    start();
    EXPECT_FALSE(Dim::HD);
    EXPECT_EQ(rt::storage().read("android/SD/A.xml"), "small")
        << "the small pictures must be downloaded, although the version of the file list is the same";

    hasLargeScreen = true;
    start(5.5, rt::NetworkAccess::Off);
    EXPECT_EQ(finishedUpdateCount, 1);
    EXPECT_FALSE(Dim::HD);
}

TEST_F(AssetUpdateTest, AssetsAreLoadedFromBackupServerIfMainServerFails) {
    host.serve("/backup.json", R"({"update": "127.0.0.1:1/nobody", "update_backup": ")" + host.url("/data").substr(7) + "\"}");
    backupUrl = host.url("/backup.json");
    configurationUrl = "http://127.0.0.1:1/config.json"; // there is no server at this address
    start(10);
    EXPECT_EQ(finishedUpdateCount, 1);
    EXPECT_EQ(installedAsset("C"), "C1");
}

TEST_F(AssetUpdateTest, ArchiveWithSameNameAsAssetFolderIsNotDownloaded) {
    start();
    SharedManager::flushData();
    host.publishArchive("android", "1", "no archive");
    host.publishArchiveList("p2");
    start();
    EXPECT_EQ(host.downloadCount("android"), 0);
    EXPECT_EQ(installedAsset("A"), "A1");
}

TEST_F(AssetUpdateTest, AssetsAreNotLoadedFromFileUrls) {
    const std::string here = folder + "-here", list = here + "/1.3.60/AND_HD";
    std::filesystem::create_directories(list);
    std::ofstream(list + "/version.xml") << "<data><version v=\"p1\"/></data>";
    host.serve("/config.json", "{\"update\": \"" + rt::fileUrl(here) + "\"}");
    start();
    EXPECT_EQ(finishedUpdateCount, 0);
    std::filesystem::remove_all(here);
}

TEST_F(AssetUpdateTest, ArchiveNamesCanContainSpecialCharacters) {
    publish("Äpfel & Birnen #1?", "1");
    host.publishArchiveList("p1");
    start();
    EXPECT_EQ(finishedUpdateCount, 1);
}

TEST_F(AssetUpdateTest, DamagedFileListCausesFullDownload) {
    start();
    SharedManager::flushData();
    rt::storage().write("version.xml", "<data><vers");
    start();
    EXPECT_EQ(finishedUpdateCount, 1);
    EXPECT_EQ(downloadCounts(), (std::vector{2, 2, 2}));
}

TEST(AssetVersionsTest, UnsafeFileNamesAreRejected) {
    for (const char* name : {"", "/etc/passwd", "../up.zip", "a/../../up.zip", "a\\b.zip", "C:a.zip", "a\nb.zip", "version.xml",
                             "Log.txt", "log.old.txt", "stores.db", "stores.db-wal", "secrets.json", ".", "./stores.db",
                             "a/./b.zip", "running", "android", "version.xml/a.zip"})
        EXPECT_FALSE(AssetVersions::isAllowed(name)) << "this file name must be rejected: " << name;
    for (const char* name : {"AtlasIcons.zip", "maps/map_loc1.zip", "été 1.zip"})
        EXPECT_TRUE(AssetVersions::isAllowed(name)) << "this file name must be allowed: " << name;
}
