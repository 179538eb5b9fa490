#include "runtime/store/Files.h"

#include "runtime/data/Log.h"
#include "runtime/data/Mailbox.h"

#include <algorithm>
#include <array>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <fcntl.h>
#include <filesystem>
#include <fmt/format.h>
#include <mutex>
#include <pwd.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <thread>
#include <unistd.h>

namespace fs = std::filesystem;

namespace rt {

namespace {

// The extension of a file that is not completely written. Such a file remains if the game is killed during the write.
constexpr std::string_view unfinishedFileExtension = ".part";

// An error message; empty: success. The message is logged later, because logging is only allowed on the game's thread.
using ErrorText = std::string;

// Tells when a write counts as finished. Only data on the disk survives a power cut. AllFilesOnDisk includes the data of all
// other files.
enum class WaitFor { FileClosed, FileOnDisk, AllFilesOnDisk };

bool waitForDisk(int file, WaitFor waitFor) {
    switch (waitFor) {
    case WaitFor::FileClosed: return true; // writeFile() closes the file
    case WaitFor::FileOnDisk: return ::fdatasync(file) == 0;
    case WaitFor::AllFilesOnDisk: return ::syncfs(file) == 0;
    }
    return false;
}

// Writes data into a file. Returns an error message; empty: success.
// - mode: "wb" replaces the file's content, and "ab" adds the data to its end
// - waitFor: decides whether this function waits until the data is on the disk
ErrorText writeFile(const std::string& path, std::string_view data, const char* mode, WaitFor waitFor) {
    std::error_code ignored;
    fs::create_directories(fs::path(path).parent_path(), ignored); // if this fails, opening the file reports the reason

    // Returns a message with the reason of the last error. The system stores this reason in `errno`.
    const auto lastError = [&] { return fmt::format("Cannot write {}: {}", path, std::generic_category().message(errno)); };

    std::FILE* file = std::fopen(path.c_str(), mode);
    if (!file) return lastError();

    // Write the data. Get the error message before the file is closed, because fclose() changes `errno`.
    const bool isWritten = std::fwrite(data.data(), 1, data.size(), file) == data.size() && std::fflush(file) == 0 &&
                           waitForDisk(::fileno(file), waitFor);
    const ErrorText error = isWritten ? "" : lastError();

    // Closing the file can also fail. If there are two errors, return the first one.
    const bool isClosed = std::fclose(file) == 0;
    return isWritten && !isClosed ? lastError() : error;
}

// Writes a file. If this fails, the old file remains. Returns an error message; empty: success.
ErrorText replaceFile(const std::string& path, std::string_view data, WaitFor waitFor = WaitFor::FileOnDisk) {
    // Write the data into a temporary file first. When it is complete, it replaces the old file. So the old file is never
    // damaged, even if the game is killed.
    const std::string temporaryPath = path + std::string(unfinishedFileExtension);
    ErrorText errorText = writeFile(temporaryPath, data, "wb", waitFor);
    std::error_code error;
    if (errorText.empty()) fs::rename(temporaryPath, path, error);
    if (error) errorText = fmt::format("Cannot replace {}: {}", path, error.message());

    // If anything has failed, delete the temporary file.
    if (!errorText.empty()) fs::remove(temporaryPath, error);
    return errorText;
}

// Returns true if `error` is empty. Otherwise, logs the error.
bool checkSuccess(const ErrorText& error) {
    if (!error.empty()) log::error("{}", error);
    return error.empty();
}

// Writes files one after the other on its own thread.
class BackgroundWriter {
public:
    using DoneCallback = std::function<void(const ErrorText&)>;

    ~BackgroundWriter() { stop(); }

    void add(std::string file, std::string data, Files::Sync sync, DoneCallback done) {
        mailbox::expectResult();
        const std::lock_guard lock(mutex_);
        if (!thread_.joinable()) thread_ = std::thread([this] { runThread(); });
        jobs_.push_back({std::move(file), std::move(data), sync, std::move(done)});
        jobsChanged_.notify_all();
    }
    // Waits for all pending writes to the file `path`. If `path` is a folder, waits for all pending writes in this folder.
    void waitForWrites(const std::string& path) {
        const auto isInPath = [&](const Job& job) { return job.file == path || job.file.starts_with(path + "/"); };
        std::unique_lock lock(mutex_);
        jobsChanged_.wait(lock, [&] { return std::ranges::none_of(jobs_, isInPath); });
    }
    void stop() { // finishes all pending writes first
        {
            const std::lock_guard lock(mutex_);
            stopping_ = true;
            jobsChanged_.notify_all();
        }
        if (thread_.joinable()) thread_.join();
        stopping_ = false;
    }

private:
    struct Job {
        std::string file, data;
        Files::Sync sync;
        DoneCallback doneCallback;
    };

    ErrorText write(const Job& job) {
        if (job.sync == Files::Sync::Later) {
            needsFullSync_ = true;
            return replaceFile(job.file, job.data, WaitFor::FileClosed);
        }
        const ErrorText error = replaceFile(job.file, job.data, needsFullSync_ ? WaitFor::AllFilesOnDisk : WaitFor::FileOnDisk);
        if (error.empty()) needsFullSync_ = false;
        return error;
    }

    void runThread() {
        std::unique_lock lock(mutex_);
        for (;;) {
            jobsChanged_.wait(lock, [this] { return stopping_ || !jobs_.empty(); });
            if (jobs_.empty()) return; // stop() was called, and all files are written
            // The job stays in the queue until the file is written, so that waitForWrites() can wait for it.
            Job& job = jobs_.front();
            lock.unlock();
            const ErrorText error = write(job);
            mailbox::postResultCallback([done = std::move(job.doneCallback), error] { done(error); });
            lock.lock();
            jobs_.pop_front();
            jobsChanged_.notify_all();
        }
    }

    std::mutex mutex_;
    std::condition_variable jobsChanged_;
    std::deque<Job> jobs_; // a deque, because references to its jobs stay valid when jobs are added
    bool stopping_ = false;
    // true if a file was written with Sync::Later and its data is possibly not yet on the disk. Only `thread_` uses this
    // member.
    bool needsFullSync_ = false;
    std::thread thread_;
};

BackgroundWriter& backgroundWriter() {
    static BackgroundWriter writer;
    return writer;
}

std::string programFolder() {
    std::error_code error;
    const fs::path program = fs::read_symlink("/proc/self/exe", error);
    return error ? fs::current_path().string() : program.parent_path().string();
}

// Returns the user's home folder, or an empty text if it is unknown. Never use /tmp instead, because another user could have
// created the game's folder there.
std::string homeFolder() {
    // The variable HOME usually contains the folder.
    const char* const home = std::getenv("HOME");
    if (home && home[0] == '/') return home;

    // Otherwise, ask the system's list of users.
    passwd user{};
    passwd* result = nullptr;              // null if the system does not know the user
    std::array<char, 16384> stringStorage; // for the texts to which `user` points
    ::getpwuid_r(::getuid(), &user, stringStorage.data(), stringStorage.size(), &result);
    return result ? result->pw_dir : "";
}

std::string programName() {
    std::error_code error;
    return fs::read_symlink("/proc/self/exe", error).filename().string();
}

// The socket and the lock file that reserve the player's folder. The system releases both when the process ends or crashes.
int folderLockSocket = -1, folderLockFile = -1;

void releaseFolderLock() {
    for (int* const descriptor : {&folderLockSocket, &folderLockFile}) {
        if (*descriptor >= 0) ::close(*descriptor);
        *descriptor = -1;
    }
}

// Reserves the player's folder, so that only one process of the game uses it. Returns false if another process on this computer
// has already reserved the folder. lockStorage() calls this function when the game starts.
bool lockFolderWithSocket(const std::string& folder) {
    // lockStorage() has already tried to create the folder. If the folder still does not exist, no other process uses it. So
    // there is nothing to reserve.
    struct stat status {};
    if (::stat(folder.c_str(), &status) != 0) return true;

    // Only one process can give its socket a certain name. So create a name for the folder. It contains the two numbers by which
    // the system identifies the folder, because the same folder can have several paths. The name begins with a null byte, so the
    // system creates no file for it.
    sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
    fmt::format_to_n(address.sun_path + 1, sizeof address.sun_path - 1, "player's folder {:x}:{:x}", status.st_dev,
                     status.st_ino);

    // Try to give this name to a socket. The socket stays open while the game runs.
    folderLockSocket = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (::bind(folderLockSocket, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) return true;

    // If another process has the name, the folder is reserved. If there is any other error, the game can still start.
    const bool isTaken = errno == EADDRINUSE; // must be read before releaseFolderLock() changes `errno`
    releaseFolderLock();                      // closes the socket
    return !isTaken;
}

// Opens a file and tries to lock it. Returns 0 or the reason why the lock was refused. Also returns 0 if the file cannot be
// opened, for example because the folder is read-only.
int openAndLock(const std::string& path, int& file) {
    file = ::open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, S_IRUSR | S_IWUSR);
    if (file < 0) return 0;
    return ::flock(file, LOCK_EX | LOCK_NB) == 0 ? 0 : errno;
}

// Returns true if files in the folder can be locked. Some network drives do not support locks.
bool canLockFilesIn(const std::string& folder) {
    int unusedFile = -1; // no other process locks this file
    const bool isLocked = openAndLock(folder + "/locks", unusedFile) == 0;
    if (unusedFile >= 0) ::close(unusedFile);
    return isLocked;
}

// Reserves the player's folder by locking a file in it. Returns false if another process, maybe on another computer, has locked
// the file. Returns true if locking fails for any other reason, so that the game can still be played.
bool lockFolderWithFile(const std::string& folder) {
    const int error = openAndLock(folder + "/running", folderLockFile);
    // On an SMB network drive, EACCES means that the file is locked, or that the drive does not support locks.
    const bool isLockedByOther = error == EWOULDBLOCK || (error == EACCES && canLockFilesIn(folder));
    return !isLockedByOther;
}

// Removes other users' access to the folder, because anyone who can read the saved data could play as this player.
void denyAccessToOthers(const std::string& folder) {
    std::error_code error;
    fs::permissions(folder, fs::perms::group_all | fs::perms::others_all, fs::perm_options::remove, error);
    if (error) log::warn("Cannot remove other users' access to {}: {}", folder, error.message());
}

} // namespace

Files::Files(std::string root, bool writable) : rootFolder_(std::move(root)), writable_(writable) {
    while (rootFolder_.size() > 1 && rootFolder_.back() == '/') rootFolder_.pop_back();
}

// Returns the full path of a file. `path` is relative to the folder of this object. Paths that lead out of the folder are not
// allowed, for example "../other". For them, logs an error and returns no value.
std::optional<std::string> Files::resolvePath(std::string_view path) const {
    std::string file = rootFolder_;
    bool staysInside = !path.starts_with('/'); // a path that starts with a slash is not relative

    // Go through the names in the path, which are separated by slashes. Add each name to the full path.
    for (std::size_t start = 0; staysInside && start < path.size();) {
        const std::size_t end = std::min(path.find('/', start), path.size());
        const std::string_view name = path.substr(start, end - start);
        start = end + 1;
        if (name.empty() || name == ".") continue;             // these names do not change the path
        const bool hasNullByte = name.find('\0') != name.npos; // the system would ignore the rest of the path
        staysInside = name != ".." && !hasNullByte;
        file.append("/").append(name);
    }

    if (staysInside) return file;
    log::error("Rejected a path that leads outside its folder: {}", path);
    return {};
}

std::optional<std::string> Files::resolveWritablePath(std::string_view path) const {
    std::optional<std::string> file = resolvePath(path);
    if (!file) return {};
    const bool mayChange = writable_ && *file != rootFolder_;
    if (mayChange) return file;
    log::error("This file must not be changed: {}", *file);
    return {};
}

std::optional<std::string> Files::waitUntilWritable(std::string_view path) const {
    std::optional<std::string> file = resolveWritablePath(path);
    if (file) backgroundWriter().waitForWrites(*file);
    return file;
}

// Returns the content of a file. Returns no value if there is no such file, or if it cannot be read. `path` is relative to the
// folder of this object.
std::optional<std::string> Files::read(std::string_view path) const {
    const auto file = resolvePath(path); // the full path; no value if the path is not allowed
    std::error_code error;
    if (!file || !fs::is_regular_file(*file, error)) return {};

    std::FILE* stream = std::fopen(file->c_str(), "rb");
    if (!stream) return {};

    // Read the whole file. If the file has become shorter in the meantime, also shorten the text.
    std::string data(std::size_t(std::max<std::int64_t>(size(path), 0)), '\0');
    data.resize(std::fread(data.data(), 1, data.size(), stream));

    const bool hasFailed = std::ferror(stream) != 0;
    std::fclose(stream);
    if (hasFailed) return {};
    return data;
}

bool Files::exists(std::string_view path) const {
    const auto file = resolvePath(path);
    std::error_code error;
    return file && fs::exists(*file, error);
}

bool Files::write(std::string_view path, std::string_view data) {
    const auto file = waitUntilWritable(path);
    return file && checkSuccess(replaceFile(*file, data));
}

// Writes a file on another thread, so that the game does not have to wait. Then calls `done` on the game's thread, unless `owner`
// has ended in the meantime.
void Files::writeLater(std::string path, std::string data, CallbackOwner* owner, std::function<void(bool written)> done,
                       Sync sync) {
    // The game's thread calls this function when the file was written, or when this has failed.
    const auto onWritten = [owner = weakRefOf(owner), done = std::move(done)](const ErrorText& error) {
        const bool isWritten = checkSuccess(error); // true if there is no error
        if (owner && done) done(isWritten);         // `owner` is false if the owner has ended
    };

    // Give the work to the other thread. If the path is not allowed, only report the failure. mailbox::post() does this later, so
    // that `done` is never called before writeLater() has returned.
    if (const auto file = resolveWritablePath(path))
        backgroundWriter().add(*file, std::move(data), sync, onWritten);
    else
        mailbox::post([onWritten] { onWritten("A file was not written"); });
}

bool Files::append(std::string_view path, std::string_view data) {
    const auto file = waitUntilWritable(path);
    return file && checkSuccess(writeFile(*file, data, "ab", WaitFor::FileClosed));
}

bool Files::remove(std::string_view path) {
    const auto file = waitUntilWritable(path);
    if (!file) return false;
    std::error_code error;
    fs::remove_all(*file, error);
    if (error) log::error("Cannot delete {}: {}", *file, error.message());
    return !error;
}

// Renames a file or moves it to another folder. If there already is a file `to`, replaces it. Returns false and logs the reason
// if this fails.
bool Files::rename(std::string_view from, std::string_view to) {
    // Another thread may still be writing these files. Wait until it has finished.
    const auto source = waitUntilWritable(from), target = waitUntilWritable(to);
    if (!source || !target) return false;

    // Create the new folder if it does not exist yet, and move the file.
    std::error_code error;
    fs::create_directories(fs::path(*target).parent_path(), error);
    fs::rename(*source, *target, error);
    if (error) log::error("Cannot rename {} to {}: {}", *source, *target, error.message());
    return !error;
}

// Returns the names of all files and folders in a folder, sorted. Returns an empty list if the folder does not exist.
std::vector<std::string> Files::list(std::string_view folder) const {
    std::vector<std::string> names;
    const auto path = resolvePath(folder);
    if (!path) return names;

    // Leave out files that are not completely written. They have a special extension.
    std::error_code error;
    for (fs::directory_iterator entry(*path, error), end; !error && entry != end; entry.increment(error))
        if (entry->path().extension() != unfinishedFileExtension) names.push_back(entry->path().filename().string());
    std::sort(names.begin(), names.end());
    return names;
}

std::int64_t Files::size(std::string_view path) const {
    const auto file = resolvePath(path);
    std::error_code error;
    if (!file || !fs::is_regular_file(*file, error)) return -1;
    const std::uintmax_t size = fs::file_size(*file, error);
    return error ? -1 : std::int64_t(size);
}

std::int64_t Files::freeSpace() const {
    std::error_code error;
    fs::path folder = rootFolder_;
    // If the root folder does not exist yet, check the folder in which it will be created.
    while (!fs::exists(folder, error) && folder.has_relative_path()) folder = folder.parent_path();
    const fs::space_info space = fs::space(folder, error);
    return error ? 0 : std::int64_t(space.available);
}

Files& storage() {
    static Files files(userDataFolder(programName()));
    return files;
}

Files& programFiles() {
    constexpr bool writable = false;
    static Files files(programFolder(), writable);
    return files;
}

// Called when the game starts. Reserves the player's folder, so that no other process overwrites the player's progress. Returns
// false if another process already uses the folder.
bool lockStorage() {
    // Create the folder if it does not exist yet.
    const std::string& folder = storage().rootFolder();
    std::error_code error;
    fs::create_directories(folder, error);

    // Reserve the folder in two ways. A lock also works against other computers if the folder is on a network drive, but some
    // network drives do not support locks. A socket works with every file system, but only against processes on this computer.
    const bool isReserved = lockFolderWithSocket(folder) && lockFolderWithFile(folder);
    if (!isReserved) releaseFolderLock(); // one of the two ways may have succeeded

    // Other users of this computer must not read the player's data.
    if (isReserved && usesDefaultStorageFolder()) denyAccessToOthers(folder);
    return isReserved;
}

bool hasStorageLock() { return folderLockSocket >= 0; }

bool usesDefaultStorageFolder() { return storage().rootFolder().starts_with(userDataFolder("")); }

void setStorageFolder(const std::string& folder) {
    releaseFolderLock();
    storage() = Files(fs::absolute(folder).string());
}

std::string userDataFolder(const std::string& program) {
    const char* data = std::getenv("XDG_DATA_HOME");
    if (data && data[0] == '/') return std::string(data) + "/" + program; // a relative path is invalid and ignored
    return homeFolder() + "/.local/share/" + program;
}

void finishFileWrites() { backgroundWriter().stop(); }

} // namespace rt
