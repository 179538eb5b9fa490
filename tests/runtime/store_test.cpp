#include "runtime/FullDisk.h"
#include "runtime/TemporaryStorage.h"
#include "runtime/data/Mailbox.h"
#include "runtime/data/Zip.h"
#include "runtime/store/Access.h"
#include "runtime/store/Pack.h"

#include <csignal>
#include <cstdarg>
#include <fcntl.h>
#include <fstream>
#include <iostream>
#include <pwd.h>
#include <sqlite3.h>
#include <sys/file.h>
#include <sys/syscall.h>
#include <sys/wait.h>

using namespace rt;
using DataStoreTest = TemporaryStorage;
using FilesTest = TemporaryStorage;

// The game calls fsync(), fdatasync() and rename() when it saves. After `callsUntilExit` calls, the next call ends the process,
// as if the game were killed.
static int syncCount = 0;       // number of calls of fsync() and fdatasync(), which wait until the data is on the disk
static int callsUntilExit = -1; // -1: the process never ends
static void countDownToExit() {
    if (callsUntilExit-- == 0) _exit(0);
}
extern "C" int fsync(int file) {
    countDownToExit();
    ++syncCount;
    return int(syscall(SYS_fsync, file));
}
extern "C" int fdatasync(int file) {
    countDownToExit();
    ++syncCount;
    return int(syscall(SYS_fdatasync, file));
}
extern "C" int rename(const char* from, const char* to) noexcept {
    countDownToExit();
    return renameat(AT_FDCWD, from, AT_FDCWD, to);
}

// How file locks behave in the player's folder. Some network file systems do not support all locks.
enum class FileLocks {
    Working,       // locks work
    Unsupported,   // the file system does not support locks
    NotUpgradable, // if a process has a read lock on a file, it cannot get a write lock on this file
    Refused,       // every lock fails, as if another computer had locked the file; happens on some network drives (SMB)
    HeldElsewhere, // the game is running on another computer, which has locked the file "running"
};
static FileLocks fileLocks = FileLocks::Working;
extern "C" int flock(int file, int what) noexcept {
    if (fileLocks == FileLocks::Unsupported) return errno = ENOLCK, -1;
    const auto name = [file] { return std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file)).filename(); };
    if (fileLocks == FileLocks::Refused || (fileLocks == FileLocks::HeldElsewhere && name() == "running"))
        return errno = EACCES, -1;
    return int(syscall(SYS_flock, file, what));
}
extern "C" int fcntl64(int file, int command, ...) {
    va_list rest;
    va_start(rest, command);
    void* const argument = va_arg(rest, void*);
    va_end(rest);
    if (command == F_SETLK && fileLocks == FileLocks::Unsupported) return errno = ENOLCK, -1;
    if (command == F_SETLK && fileLocks == FileLocks::Refused) return errno = EACCES, -1;
    if (command == F_SETLK && fileLocks == FileLocks::NotUpgradable) {
        static int lastRead = -1;
        const short kind = static_cast<struct flock*>(argument)->l_type;
        if (kind == F_WRLCK && lastRead == file) return errno = EACCES, -1;
        if (kind == F_RDLCK) lastRead = file;
    }
    return int(syscall(SYS_fcntl, file, command, argument));
}
extern "C" int fcntl(int, int, ...) __attribute__((alias("fcntl64")));

TEST_F(DataStoreTest, ReloadedDataKeepsItsTypes) {
    const std::string pixels("\0\xff\x80\n", 4);
    Value store = dataStores().open("as/../no");
    const Value boosters = Value::list({Value(), nullptr, true, 0.1, "ёж"});
    store.set("boosters", boosters);
    store.set("user", Value::record({{"boosters", boosters}, {"photo", pixels}, {"seen", Value::Date{1.5e12}}}));
    ASSERT_TRUE(dataStores().flush());
    closeDataStores();

    store = dataStores().open("as/../no");
    EXPECT_EQ(store["boosters"], boosters);
    EXPECT_TRUE(store["boosters"].isSameObject(store["user"]["boosters"]));
    EXPECT_EQ(store["user"]["photo"], pixels);
    EXPECT_TRUE(store["user"]["seen"].isDate());
}

// A child process writes increasing numbers into two stores until it is killed. Both stores must then contain the same number,
// and no flushed number may be lost.
TEST_F(DataStoreTest, FlushedDataIsKeptWhenGameIsKilled) {
    for (int round = 0; round < 5; ++round) {
        int flushed[2];
        ASSERT_EQ(pipe(flushed), 0);
        const pid_t child = fork();
        if (child == 0) {
            Value save = dataStores().open("save"), settings = dataStores().open("settings");
            for (int count = save["count"].integer() + 1;; ++count) {
                save.set("count", count);
                settings.set("count", count);
                if (!dataStores().flush() || write(flushed[1], &count, sizeof count) != sizeof count) _exit(1);
            }
        }
        close(flushed[1]);
        int last = 0;
        for (int i = 0; i < 20 + round; ++i) ASSERT_EQ(read(flushed[0], &last, sizeof last), ssize_t(sizeof last));
        usleep(137 * round);
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        while (read(flushed[0], &last, sizeof last) == sizeof last) {
        }
        close(flushed[0]);

        EXPECT_GE(dataStores().open("save")["count"].integer(), last);
        EXPECT_EQ(dataStores().open("save")["count"], dataStores().open("settings")["count"]);
        closeDataStores();
    }
}

// Waiting for the disk blocks the game and may take seconds, for example during a system update.
TEST_F(DataStoreTest, FlushDoesNotWaitForDisk) {
    Value save = dataStores().open("save");
    for (int purchases = 0; purchases < 2; ++purchases) {
        syncCount = 0;
        for (int i = 0; i < 100; ++i) {
            save.set("levels", std::string(100'000, char('0' + i % 10)));
            ASSERT_TRUE(dataStores().flush());
        }
        EXPECT_EQ(syncCount, 0) << "number of earlier purchases: " << purchases;
        EXPECT_TRUE(dataStores().syncToDisk()) << "syncToDisk() must also succeed if everything is already written";
        EXPECT_GT(syncCount, 0);
    }
}

TEST_F(DataStoreTest, ChangesLeftInDatabaseLogAreAppliedAtNextStart) {
    const auto play = [] {
        dataStores().open("save").set("level", "forty");
        _exit(dataStores().flush() ? 0 : 1);
    };
    EXPECT_EXIT(play(), testing::ExitedWithCode(0), "");
    EXPECT_EQ(dataStores().open("save")["level"], "forty");
    EXPECT_NE(storage().read("stores.db")->find("forty"), std::string::npos);
}

TEST_F(DataStoreTest, ClearDeletesOnlyTheNamedStore) {
    Value cookies = dataStores().open("cookies"), other = dataStores().open("other");
    cookies.set("lang", "de");
    other.set("kept", true);
    ASSERT_TRUE(dataStores().flush());
    dataStores().clear("cookies");
    EXPECT_TRUE(cookies.empty());
    closeDataStores();
    EXPECT_TRUE(dataStores().open("cookies").empty());
    EXPECT_TRUE(dataStores().open("other")["kept"].boolean());
}

TEST_F(DataStoreTest, LockedDatabaseLosesNoSavedData) {
    dataStores().open("save").set("level", 40);
    ASSERT_TRUE(dataStores().flush());
    closeDataStores();

    ASSERT_TRUE(lockStorage()); // prevents a second game instance, but another program can still open the database
    sqlite3* other = nullptr;
    ASSERT_EQ(sqlite3_open((folder / "stores.db").c_str(), &other), SQLITE_OK);
    ASSERT_EQ(
        sqlite3_exec(other, "PRAGMA locking_mode = EXCLUSIVE; BEGIN EXCLUSIVE; DELETE FROM stores", nullptr, nullptr, nullptr),
        SQLITE_OK);
    Value save = dataStores().open("save");
    // The other program has locked the database, so the game cannot read the saved level 40, and the player begins with level 1.
    save.set("level", 1);
    save.set("sound", "no");
    EXPECT_FALSE(dataStores().flush());
    sqlite3_exec(other, "ROLLBACK", nullptr, nullptr, nullptr);
    sqlite3_close(other);

    EXPECT_TRUE(dataStores().flush());
    EXPECT_EQ(save["level"], 40);
    EXPECT_EQ(save["sound"], "no");
}

TEST_F(DataStoreTest, DamagedDatabaseIsRenamedAndReplaced) {
    std::filesystem::create_directories(folder);
    std::ofstream(folder / "stores.db") << std::string(5000, 'x');
    dataStores().open("save").set("level", 2);
    EXPECT_TRUE(dataStores().flush());
    EXPECT_TRUE(std::filesystem::exists(folder / "stores.db.damaged"));

    std::string endless; // a million lists, each inside the previous one
    for (int i = 0; i < 1'000'000; ++i) endless += "[\x01";
    EXPECT_FALSE(unpack(endless));
}

TEST_F(DataStoreTest, DamagedRecordDoesNotAffectOtherRecords) {
    dataStores().open("photo").set("photo", std::string(50000, 'p'));
    for (const char* name : {"a save", "save"}) dataStores().open(name).set("level", 40);
    ASSERT_TRUE(dataStores().flush());
    closeDataStores();
    std::string bytes = *storage().read("stores.db");
    const std::size_t photo = bytes.find(std::string(4000, 'p')) / 4096 * 4096;
    bytes.replace(photo, 4096, 4096, '\xff'); // damages one of the pages that contain the record "photo"
    storage().write("stores.db", bytes);

    // Starts the game several times and kills it while it repairs the database, each time one step later.
    for (int steps = 0; steps < 4; ++steps) {
        const auto dieInTheRescue = [steps] {
            callsUntilExit = steps;
            dataStores().open("save");
            _exit(1);
        };
        EXPECT_EXIT(dieInTheRescue(), testing::ExitedWithCode(0), "") << "killed after " << steps << " steps";
    }
    for (const char* name : {"a save", "save"}) EXPECT_EQ(dataStores().open(name)["level"], 40) << name;
    EXPECT_TRUE(storage().exists("stores.db.damaged"));
}

TEST_F(DataStoreTest, EarlierSavesAreReadableOnFullDisk) {
    dataStores().open("save").set("level", 40);
    ASSERT_TRUE(dataStores().flush());
    closeDataStores();
    const FullDisk disk;
    EXPECT_EQ(dataStores().open("save")["level"], 40);
}

TEST_F(DataStoreTest, SavesAreReadableIfDatabaseLogCannotBeCreated) {
    const auto log = folder / "stores.db-wal";
    dataStores().open("save").set("level", 40);
    ASSERT_TRUE(dataStores().flush());
    closeDataStores();
    std::filesystem::create_directory(log); // this folder has the name of SQLite's log file, so SQLite cannot create the file
    Value save = dataStores().open("save");
    EXPECT_EQ(save["level"], 40);
    save.set("level", 41);
    EXPECT_FALSE(dataStores().flush());
    EXPECT_EQ(dataStores().lastFlushError(), DataStores::FlushError::FullDisk);
    std::filesystem::remove(log);
    EXPECT_TRUE(dataStores().flush());
    closeDataStores();
    EXPECT_EQ(dataStores().open("save")["level"], 41);
}

TEST_F(DataStoreTest, SavesUseReservedSpaceWhenDiskIsFull) {
    const auto play = [](int level) {
        dataStores().open("save").set("levels", std::string(100'000, char('0' + level)));
        return dataStores().flush();
    };
    ASSERT_TRUE(play(0));
    closeDataStores();
    dataStores().open("save");
    {
        const FullDisk disk(rlim_t(storage().size("stores.db-wal")));
        for (int level = 1; level < 10; ++level) EXPECT_TRUE(play(level)) << "level " << level;
    }
    closeDataStores();
    EXPECT_EQ(dataStores().open("save")["levels"].text().front(), '9');
}

TEST_F(DataStoreTest, DatabaseReservesNoSpaceOnAlmostFullDisk) {
    const FullDisk disk(500'000);
    dataStores().open("save");
    EXPECT_LT(storage().size("stores.db"), 100'000);
}

TEST_F(DataStoreTest, UnreadableRecordIsKeptUnderAnotherName) {
    for (const char* name : {"save", "settings"}) dataStores().open(name).set("level", 40);
    ASSERT_TRUE(dataStores().flush());
    closeDataStores();
    sqlite3* database = nullptr;
    ASSERT_EQ(sqlite3_open((folder / "stores.db").c_str(), &database), SQLITE_OK);
    sqlite3_exec(database, "UPDATE stores SET record = substr(record, 2) WHERE name = 'save'", nullptr, nullptr, nullptr);
    sqlite3_close(database);

    dataStores().open("save").set("level", 1);
    EXPECT_EQ(dataStores().open("settings")["level"], 40);
    EXPECT_EQ(dataStores().loadErrorOf("save"), DataStores::LoadError::Damaged);
    EXPECT_EQ(dataStores().loadErrorOf("settings"), DataStores::LoadError::None);
    ASSERT_TRUE(dataStores().flush());
    closeDataStores();
    EXPECT_EQ(dataStores().open("save")["level"], 1);
    EXPECT_EQ(dataStores().loadErrorOf("save"), DataStores::LoadError::None);
    EXPECT_EQ(dataStores().names(), (std::vector<std::string>{"save", "save (damaged)", "settings"}));
}

// The test opens the store as the user "nobody", because "root" can write into every folder.
TEST_F(DataStoreTest, SavingResumesWhenFolderBecomesWritable) {
    const auto allow = [this](unsigned forFiles, unsigned forFolder) {
        for (const auto& file : std::filesystem::directory_iterator(folder))
            std::filesystem::permissions(file, std::filesystem::perms(forFiles));
        std::filesystem::permissions(folder, std::filesystem::perms(forFolder));
    };
    constexpr uid_t nobody = 65534;
    // If the game is killed, the log file of its database (stores.db-wal) stays in the folder.
    for (const bool killed : {false, true}) {
        const auto play = [killed] {
            dataStores().open("save").set("level", killed ? 41 : 40);
            if (!dataStores().flush()) _exit(1);
            if (!killed) closeDataStores();
            _exit(0);
        };
        const auto saveElsewhere = [] { // saves level 60 in another process
            if (const pid_t other = fork()) return void(waitpid(other, nullptr, 0));
            closeDataStores();
            dataStores().open("save").set("level", 60);
            _exit(dataStores().flush() ? 0 : 1);
        };
        const auto look = [&] {
            allow(0444, 0555);
            for (const std::string file : {"", "/stores.db", "/stores.db-wal"})
                if (geteuid() == 0 && chown((folder.string() + file).c_str(), nobody, nobody) != 0 && errno != ENOENT) _exit(2);
            if (geteuid() == 0 && setuid(nobody) != 0) _exit(2);
            Value save = dataStores().open("save");
            const bool read =
                save["level"] == (killed ? 41 : 40) && dataStores().loadErrorOf("save") == DataStores::LoadError::None;
            save.set("level", 50);
            if (!read || dataStores().flush() || dataStores().lastFlushError() != DataStores::FlushError::ReadOnly) _exit(3);
            allow(0644, 0755);
            if (killed) saveElsewhere();
            _exit(dataStores().flush() && save["level"] == (killed ? 60 : 50) ? 0 : 4);
        };
        EXPECT_EXIT(play(), testing::ExitedWithCode(0), "");
        EXPECT_EXIT(look(), testing::ExitedWithCode(0), "")
            << (killed ? "after a game that was killed" : "after a game that has ended");
        EXPECT_EQ(dataStores().open("save")["level"], killed ? 60 : 50);
        closeDataStores();
    }
}

TEST_F(DataStoreTest, SavingWorksIfFileLocksAreUnsupported) {
    for (const FileLocks kind : {FileLocks::Unsupported, FileLocks::NotUpgradable, FileLocks::Refused}) {
        const auto play = [kind](bool claims, int level) {
            fileLocks = kind;
            if (claims && !lockStorage()) _exit(1);
            Value save = dataStores().open("save");
            if (save["level"].integer() != level - 1) _exit(2);
            save.set("level", level);
            _exit(dataStores().flush() ? 0 : 3); // ends the process without closing the database, as if the game were killed
        };
        std::filesystem::remove_all(folder);
        EXPECT_EXIT(play(true, 1), testing::ExitedWithCode(0), "");
        EXPECT_EXIT(play(true, 2), testing::ExitedWithCode(0), "");
        EXPECT_EXIT(play(false, 1), testing::ExitedWithCode(3), "")
            << "without lockStorage(), saving must fail, because another program may be using the folder";
        EXPECT_EXIT(play(true, 3), testing::ExitedWithCode(0), "");
    }
    fileLocks = FileLocks::HeldElsewhere;
    EXPECT_FALSE(lockStorage());
    fileLocks = FileLocks::Working;
}

TEST_F(DataStoreTest, SecretFilesAreReadableOnlyByTheirOwner) {
    secrets().set("token", "abc");
    EXPECT_EQ(secrets().get("token"), "abc");
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
        EXPECT_EQ(entry.status().permissions() & std::filesystem::perms(077), std::filesystem::perms::none) << entry.path();
    secrets().set("token", "");
    EXPECT_EQ(secrets().get("token"), "");
}

// The second game uses another path to the same folder. It must notice the first game even if file locks do not work.
TEST_F(FilesTest, SecondGameInstanceCannotUseSameStorage) {
    std::filesystem::create_directories(folder / "own");
    std::filesystem::create_directory_symlink("own", folder / "link");
    const auto claim = [this](const char* path) {
        setStorageFolder(folder / path);
        return lockStorage();
    };
    const auto start = [&] { _exit(claim("link") ? 0 : 1); };
    constexpr std::pair<FileLocks, FileLocks> cases[] = {{FileLocks::Working, FileLocks::Working},
                                                         {FileLocks::Unsupported, FileLocks::Unsupported},
                                                         {FileLocks::Unsupported, FileLocks::Working}};
    for (const auto& [ofFirst, ofSecond] : cases) {
        int claimed[2];
        ASSERT_EQ(pipe(claimed), 0);
        fileLocks = ofFirst;
        const pid_t first = fork();
        if (first == 0) {
            const bool own = claim("own");
            if (write(claimed[1], &own, sizeof own) != sizeof own) _exit(1);
            for (;;) pause();
        }
        bool own = false;
        ASSERT_EQ(read(claimed[0], &own, sizeof own), ssize_t(sizeof own));
        EXPECT_TRUE(own);
        fileLocks = ofSecond;
        EXPECT_EXIT(start(), testing::ExitedWithCode(1), "");
        kill(first, SIGKILL);
        waitpid(first, nullptr, 0);
        EXPECT_EXIT(start(), testing::ExitedWithCode(0), "");
    }
}

TEST_F(FilesTest, OtherUsersCannotReadDefaultStorageFolder) {
    using std::filesystem::perms;
    setenv("XDG_DATA_HOME", (folder / "data").c_str(), 1);
    const std::filesystem::path own = userDataFolder("game"), linked = userDataFolder("linked"), disk = folder / "disk",
                                named = folder / "named";
    for (const auto& each : {own, disk, named}) {
        std::filesystem::create_directories(each);
        std::filesystem::permissions(each, perms(0755));
    }
    std::filesystem::create_directory_symlink(disk, linked);
    for (const auto& each : {own, linked, named}) {
        setStorageFolder(each);
        EXPECT_TRUE(lockStorage());
    }
    unsetenv("XDG_DATA_HOME");
    const auto rights = [](const std::filesystem::path& path) { return std::filesystem::status(path).permissions(); };
    EXPECT_EQ(rights(own), perms(0700));
    EXPECT_EQ(rights(disk), perms(0700))
        << "the folder behind the link must become private, because it contains the player's saves";
    EXPECT_EQ(rights(named), perms(0755)) << "a folder that a test or the test driver has chosen must keep its permissions";
    EXPECT_NE(rights(own.parent_path()), perms(0700));
}

TEST(UserDataFolder, FallsBackToHomeFolder) {
    const passwd* const user = getpwuid(getuid());
    const std::string home = user ? user->pw_dir : "";
    struct Case {
        const char *dataHome, *home;
        std::string folder;
    };
    const Case cases[] = {{"/data", "/home/ann", "/data/game"},
                          {"data", "/home/ann", "/home/ann/.local/share/game"},
                          {"", "", home + "/.local/share/game"}};
    for (const Case& c : cases) {
        setenv("XDG_DATA_HOME", c.dataHome, 1);
        setenv("HOME", c.home, 1);
        EXPECT_EQ(userDataFolder("game"), c.folder);
    }
    unsetenv("XDG_DATA_HOME");
}

// The user "root" can write into every folder, so the test creates and checks the folders as another user.
TEST_F(FilesTest, FolderWithoutWritePermissionIsDetected) {
    using std::filesystem::perms;
    std::filesystem::create_directories(folder);
    std::filesystem::permissions(folder, perms(0777));
    const auto look = [this] {
        if (geteuid() == 0 && setuid(65534) != 0) _exit(2);
        for (const char* name : {"open/assets/large", "partly/assets/large", "closed"})
            std::filesystem::create_directories(folder / name);
        for (const char* name : {"partly/assets/large", "closed"}) std::filesystem::permissions(folder / name, perms(0555));
        std::ofstream(folder / "file") << "no folder";
        std::filesystem::create_symlink(folder / "unplugged disk", folder / "link");
        const std::pair<const char*, const char*> cases[] = {{"open", nullptr},
                                                             {"new/game", nullptr},
                                                             {"partly", "partly/assets/large"},
                                                             {"closed", "closed"},
                                                             {"closed/new/game", "closed/new/game"},
                                                             {"file", "file"},
                                                             {"link", "link"}};
        for (const auto& [root, named] : cases)
            if (findUnwritableFolder(folder / root, "assets") != (named ? folder / named : std::filesystem::path())) {
                std::cerr << root;
                _exit(1);
            }
        _exit(0);
    };
    EXPECT_EXIT(look(), testing::ExitedWithCode(0), "");
}

TEST_F(FilesTest, PathsOutsideTheFolderAreRejected) {
    for (const char* path : {"../x", "a/../../x", "/etc/passwd", "..", "a/.."}) {
        EXPECT_FALSE(storage().write(path, "x")) << path;
        EXPECT_FALSE(storage().remove(path)) << path;
        EXPECT_FALSE(storage().exists(path)) << path;
    }
    EXPECT_FALSE(storage().remove("")); // the empty path is the storage folder itself
    EXPECT_FALSE(programFiles().write("x", "x"));
}

TEST_F(FilesTest, NewerWriteReplacesPendingWrite) {
    int told = 0;
    CallbackOwner gone;
    storage().writeLater("packs/a", std::string(20'000'000, 'a'), permanentCallbackOwner(),
                         [&](bool written) { told += written ? 1 : 100; });
    storage().writeLater("../a", "a", permanentCallbackOwner(), [&](bool written) { told += written ? 100 : 10; });
    {
        CallbackOwner closed;
        storage().writeLater("packs/b", "b", &closed, [&](bool) { told += 1000; });
    }
    EXPECT_TRUE(storage().write("packs/a", "newer"));
    EXPECT_EQ(told, 0);
    mailbox::awaitAllResults();
    mailbox::deliverMessages();
    mailbox::deliverMessages();
    EXPECT_EQ(told, 11);
    EXPECT_EQ(storage().read("packs/a"), "newer");
    EXPECT_EQ(storage().list("packs"), (std::vector<std::string>{"a", "b"}));
    EXPECT_TRUE(storage().remove("packs"));
    EXPECT_EQ(storage().size("packs/a"), -1);
}

TEST(Zip, EntriesOutsideTargetFolderAreSkipped) {
    const std::vector<zip::Entry> entries = {{"android/", "", true},         {"../evil", "x"},     {"/evil", "x"},
                                             {"a/../../evil", "x"},          {"a\\..\\evil", "x"}, {"C:evil", "x"},
                                             {"android/HD/a..b.xml", "<a/>"}};
    const auto read = zip::read(zip::write(entries));
    ASSERT_TRUE(read);
    ASSERT_EQ(read->size(), 2u);
    EXPECT_TRUE(read->at(0).isFolder);
    EXPECT_EQ(read->at(1).name, "android/HD/a..b.xml");
    EXPECT_EQ(read->at(1).data, "<a/>");
}

TEST(Zip, DamagedAndOversizedArchivesAreRejected) {
    const std::string archive = zip::write({{"a", std::string(1'000'000, 'a')}});
    EXPECT_LT(archive.size(), 10'000u);
    EXPECT_TRUE(zip::read(archive, 1'000'000));
    EXPECT_FALSE(zip::read(archive, 999'999));
    EXPECT_FALSE(zip::read(archive.substr(0, archive.size() / 2)));
    std::string damaged = archive;
    damaged[archive.size() / 2] ^= 1;
    EXPECT_FALSE(zip::read(damaged));
    EXPECT_FALSE(zip::read("no archive"));
}
