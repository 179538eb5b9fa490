#include "runtime/store/DataStores.h"

#include "runtime/data/Log.h"
#include "runtime/net/Http.h"
#include "runtime/store/Files.h"
#include "runtime/store/Pack.h"

#include <fcntl.h>
#include <filesystem>
#include <map>
#include <optional>
#include <set>
#include <sqlite3.h>
#include <unistd.h>

namespace rt {

namespace {

class Statement {
public:
    Statement(sqlite3* database, const char* sql) { sqlite3_prepare_v2(database, sql, -1, &handle_, nullptr); }
    ~Statement() { sqlite3_finalize(handle_); }
    Statement(const Statement&) = delete;

    // The following two functions set the value for a question mark in the SQL text. The first question mark has the number 1.
    Statement& bindText(int parameter, std::string_view text) {
        sqlite3_bind_text64(handle_, parameter, text.data(), text.size(), SQLITE_TRANSIENT, SQLITE_UTF8);
        return *this;
    }
    Statement& bindBytes(int parameter, std::string_view bytes) {
        sqlite3_bind_blob64(handle_, parameter, bytes.data(), bytes.size(), SQLITE_TRANSIENT);
        return *this;
    }
    // Runs the statement until the next row. Returns SQLITE_ROW, SQLITE_DONE or an error code: SQLITE_MISUSE if the statement
    // could not be prepared.
    int step() { return sqlite3_step(handle_); }
    std::string column(int index) const { // a value in the current row; the first column has the index 0
        const auto* bytes = static_cast<const char*>(sqlite3_column_blob(handle_, index));
        return bytes ? std::string(bytes, std::size_t(sqlite3_column_bytes(handle_, index))) : std::string();
    }

private:
    sqlite3_stmt* handle_ = nullptr;
};

constexpr const char* createTableSql =
    "CREATE TABLE IF NOT EXISTS stores (name TEXT PRIMARY KEY, record BLOB NOT NULL) WITHOUT ROWID";
// The file with all records that could be read from a damaged database.
constexpr std::string_view repairedDatabaseFile = "stores.db.rescued";

// The SQLite database with the saved records. SQLite first writes changes to a second file, the write-ahead log.
class Database {
public:
    ~Database() {
        if (wasRepaired_) runSql("PRAGMA application_id = 0");
        sqlite3_close(handle_);
    }

    // Opens the database if it is not open yet. Returns false if this fails. Each call tries again, because a problem such as a
    // full disk may have been solved.
    bool ensureOpen() {
        const bool isReadOnly = handle_ && sqlite3_db_readonly(handle_, nullptr) == 1;
        const bool mustReopen = isReadOnly && isWritable(); // the player now has write permission
        if (handle_ && !mustReopen) return true;
        needsReload_ = needsReload_ || mustReopen;
        close();
        std::error_code error;
        std::filesystem::create_directories(storage().rootFolder(), error);
        if (!exists())
            replaceDamagedDatabase(); // if the game was killed while replacing a damaged database, complete the replacement
        if (open()) return true;
        if (!isWritable()) return openForReading();
        const bool usesLocks = !fileSystemWithoutLocks_;
        if (usesLocks && hasStorageLock() && !canLockFiles()) {
            log::warn("The player's folder does not support file locks");
            fileSystemWithoutLocks_ = "unix-none"; // SQLite without file locks
            if (open()) return true;
        }
        if (damaged_) return rescueRecords() && replaceDamagedDatabase() && open();
        // Reading may still work, for example if the disk quota leaves no room for the write-ahead log.
        return !locked_ && exists() && openForReading();
    }
    // true if a damaged database was replaced by a new one, so some records may be missing. The database keeps this flag until
    // the game ends normally.
    bool wasRepaired() const { return wasRepaired_; }
    // Returns true if a read-only database was reopened since the last call of this function. Another process may have changed
    // the records in the meantime.
    bool consumeReloadFlag() { return std::exchange(needsReload_, false); }
    bool exists() const { return ::access(databaseFile().c_str(), F_OK) == 0; }
    bool isWritable() const {
        return ::access(storage().rootFolder().c_str(), W_OK) == 0 && (!exists() || ::access(databaseFile().c_str(), W_OK) == 0);
    }
    bool isLocked() const { return locked_; }

    bool runSql(const char* sql) {
        const bool succeeded = sqlite3_exec(handle_, sql, nullptr, nullptr, nullptr) == SQLITE_OK;
        if (!succeeded) reportError();
        return succeeded;
    }
    // Returns a saved record, or an empty text if nothing is saved under this name. Returns nullopt if reading has failed.
    std::optional<std::string> read(std::string_view name) {
        if (!ensureOpen()) return {};
        Statement row(handle_, "SELECT record FROM stores WHERE name = ?");
        switch (row.bindText(1, name).step()) {
        case SQLITE_ROW: return row.column(0);
        case SQLITE_DONE: return std::string();
        default: reportError(); return {};
        }
    }
    // Writes all records or none. If the disk is full, tries again after mergeWriteAheadLog(), which frees space in the
    // write-ahead log.
    bool write(const std::map<std::string_view, std::string>& records) {
        return commit(records) || (mergeWriteAheadLog() && commit(records));
    }
    bool write(std::string_view name, std::string_view record) { // an empty `record` deletes the saved record
        const bool succeeded = record.empty() ? deleteRow(name) : writeRow(name, record);
        if (!succeeded) reportError();
        return succeeded;
    }
    // Moves the write-ahead log into the database, which makes the data safe from a power cut. Then writes all records to the log
    // again, for two reasons:
    // - The first write after the move is slow. It would otherwise delay the next flush.
    // - If the disk is too full for the next flush, syncToDisk() already returns false, so the problem is noticed early.
    bool syncToDisk() { return mergeWriteAheadLog() && runSql("PRAGMA user_version = 1; UPDATE stores SET name = name"); }
    std::set<std::string> names() {
        std::set<std::string> names;
        if (!ensureOpen()) return names;
        Statement row(handle_, "SELECT name FROM stores");
        while (row.step() == SQLITE_ROW) names.insert(row.column(0));
        return names;
    }

private:
    bool deleteRow(std::string_view name) {
        return Statement(handle_, "DELETE FROM stores WHERE name = ?").bindText(1, name).step() == SQLITE_DONE;
    }
    bool writeRow(std::string_view name, std::string_view record) {
        Statement row(handle_, "INSERT OR REPLACE INTO stores (name, record) VALUES (?, ?)");
        return row.bindText(1, name).bindBytes(2, record).step() == SQLITE_DONE;
    }

    // Returns true if the player's folder supports file locks. Without file locks, SQLite wrongly reports that another program
    // has locked the database.
    static bool canLockFiles() {
        const std::string path = storage().rootFolder() + "/locks"; // a file that only this test uses
        const int file = ::open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, S_IRUSR | S_IWUSR);
        if (file < 0) return true;
        const auto tryLock = [file](short type) {
            struct flock lock {
                .l_type = type, .l_whence = SEEK_SET, .l_start = 0, .l_len = 1, .l_pid = 0
            };
            return ::fcntl(file, F_SETLK, &lock) == 0;
        };
        // Some network file systems allow no write lock after a read lock.
        const bool isLocked = tryLock(F_RDLCK) && tryLock(F_WRLCK);
        ::close(file); // keep the file, because a full disk quota might prevent creating it again
        return isLocked;
    }
    std::string databaseFile() const { return storage().rootFolder() + "/stores.db"; }
    std::string damagedFile() const { return databaseFile() + ".damaged"; }

    bool openHandle(const std::string& name) {
        return sqlite3_open_v2(name.c_str(), &handle_, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE, fileSystemWithoutLocks_) ==
               SQLITE_OK;
    }
    bool open() {
        // Milliseconds to wait if another program has locked the database. Wait only at the first attempt. If this attempt fails,
        // each later flush tries to open the database again, and must not delay the game.
        const int timeout = locked_ ? 0 : 500;
        damaged_ = locked_ = false;
        // With a write-ahead log (WAL), saving does not delay the game. Without exclusive locking, SQLite would need space for
        // another file even to read the player's progress, which would fail on a full disk.
        const bool isReady = openHandle(databaseFile()) && sqlite3_busy_timeout(handle_, timeout) == SQLITE_OK &&
                             runSql("PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL;") &&
                             isUndamaged() && runSql(createTableSql);
        if (!isReady) {
            close();
            return false;
        }
        detectRepairedDatabase();
        // Moving the write-ahead log into the database takes seconds on a busy disk. So SQLite itself does this only when the log
        // reaches 40 MB.
        runSql("PRAGMA wal_autocheckpoint = 10000"); // 10,000 pages of 4 KB
        syncToDisk();
        // Reserve space in the database file. Otherwise, the write-ahead log could not be moved into the database if the disk is
        // full.
        constexpr int oneMegabyte = 1 << 20;
        if (!reserveSpace(oneMegabyte)) {
            // The disk is probably full. Give back the reserved space: syncToDisk() then shrinks the database file, which leaves
            // more space for the write-ahead log.
            reserveSpace(0);
            syncToDisk();
        }
        return true;
    }
    void detectRepairedDatabase() {
        Statement applicationId(handle_, "PRAGMA application_id"); // rescueRecords() sets the id of a new database to 1
        if (applicationId.step() == SQLITE_ROW) wasRepaired_ = applicationId.column(0) == "1";
    }
    // Lets the database file grow in steps of `bytes`, so that it always contains unused space.
    bool reserveSpace(int bytes) {
        sqlite3_int64 size = bytes;
        return sqlite3_file_control(handle_, nullptr, SQLITE_FCNTL_CHUNK_SIZE, &bytes) == SQLITE_OK &&
               sqlite3_file_control(handle_, nullptr, SQLITE_FCNTL_SIZE_HINT, &size) == SQLITE_OK;
    }
    bool mergeWriteAheadLog() { return runSql("PRAGMA wal_checkpoint"); }
    bool commit(const std::map<std::string_view, std::string>& records) {
        if (!runSql("BEGIN IMMEDIATE")) return false;
        bool written = true;
        for (const auto& [name, record] : records) written = written && write(name, record);
        if (written && runSql("COMMIT")) return true;
        runSql("ROLLBACK");
        return false;
    }
    // Opens the database only for reading. Keeps SQLite from creating other files, because the folder may have no write
    // permission or no free space.
    bool openForReading() {
        std::error_code error;
        const auto logSize = std::filesystem::file_size(databaseFile() + "-wal", error);
        const bool hasWriteAheadLog = !error && logSize > 0; // true if the game was killed
        // With "immutable", SQLite would ignore the write-ahead log.
        const std::string options = hasWriteAheadLog ? "?vfs=unix-none" : "?immutable=1";
        const std::string url = "file:" + urlEncode(databaseFile()) + options;
        if (sqlite3_open_v2(url.c_str(), &handle_, SQLITE_OPEN_READONLY | SQLITE_OPEN_URI, nullptr) == SQLITE_OK &&
            runSql("PRAGMA locking_mode = EXCLUSIVE") && isUndamaged())
            return true;
        close();
        return false;
    }
    void close() {
        sqlite3_close(handle_);
        handle_ = nullptr;
    }
    bool isUndamaged() {
        Statement check(handle_, "PRAGMA quick_check(1)"); // returns the row "ok" or an error message
        const bool hasAnswer = check.step() == SQLITE_ROW;
        if (hasAnswer && check.column(0) == "ok") return true;
        damaged_ = damaged_ || hasAnswer;
        reportError();
        return false;
    }
    // Logs the last error of SQLite, and remembers whether the database is damaged or locked.
    void reportError() {
        const int code = sqlite3_errcode(handle_);
        damaged_ = damaged_ || code == SQLITE_NOTADB || code == SQLITE_CORRUPT;
        locked_ = code == SQLITE_BUSY;
        log::error("The database of the stores: {}", damaged_ ? "it is damaged" : sqlite3_errmsg(handle_));
    }
    // Copies all readable records from a damaged database into the file `repairedDatabaseFile`. replaceDamagedDatabase() then
    // replaces the database with this file.
    bool rescueRecords() {
        std::error_code error;
        // There may be an old backup from an earlier rescue. replaceDamagedDatabase() will replace this backup. Delete the old
        // backup's write-ahead log now, because it does not fit the new backup.
        std::filesystem::remove(damagedFile() + "-wal", error);
        if (!openHandle(":memory:") ||
            !runSql("PRAGMA locking_mode = EXCLUSIVE; PRAGMA writable_schema = ON; PRAGMA application_id = 1") ||
            !runSql(createTableSql)) {
            close();
            return false;
        }
        // If another program has locked the damaged database, SQLite returns SQLITE_BUSY. Do not replace the database then,
        // because records would be missing.
        bool isBusy = Statement(handle_, "ATTACH ? AS old").bindText(1, databaseFile()).step() == SQLITE_BUSY;
        // Reading stops at the damaged place, so read the records forwards and then backwards.
        for (const char* query :
             {"SELECT name, record FROM old.stores ORDER BY name", "SELECT name, record FROM old.stores ORDER BY name DESC"}) {
            Statement row(handle_, query);
            int result = row.step();
            for (; result == SQLITE_ROW; result = row.step()) write(row.column(0), row.column(1));
            isBusy = isBusy || result == SQLITE_BUSY;
        }
        sqlite3_int64 size = 0;
        unsigned char* const bytes = sqlite3_serialize(handle_, "main", &size, 0);
        const bool isSaved =
            !isBusy && bytes && storage().write(repairedDatabaseFile, {reinterpret_cast<const char*>(bytes), std::size_t(size)});
        sqlite3_free(bytes);
        close();
        return isSaved;
    }
    // Replaces the damaged database with the file written by rescueRecords(). If the game is killed during the replacement, the
    // next start of the game completes it.
    bool replaceDamagedDatabase() {
        if (!storage().exists(repairedDatabaseFile)) return false;
        log::error("The damaged database is kept as {}. The game continues with the data that could be read from it",
                   damagedFile());
        std::error_code error;
        // Move the database first. If the game were killed after moving only the write-ahead log, the database could look
        // undamaged but lack the latest progress.
        std::filesystem::rename(databaseFile(), damagedFile(), error);
        std::filesystem::rename(databaseFile() + "-wal", damagedFile() + "-wal", error);
        return storage().rename(repairedDatabaseFile, "stores.db");
    }

    sqlite3* handle_ = nullptr;
    // "unix-none" if SQLite must access files without file locks; null: it uses file locks.
    const char* fileSystemWithoutLocks_ = nullptr;
    bool damaged_ = false, locked_ = false, wasRepaired_ = false, needsReload_ = false;
};

class SqliteDataStores : public DataStores {
public:
    Value open(std::string_view name) override {
        const auto [entry, isNew] = openedDataStores_.try_emplace(std::string(name));
        if (isNew) load(entry->first, entry->second);
        return entry->second.record;
    }

    bool flush() override {
        if (!database_.ensureOpen()) return false;
        if (database_.consumeReloadFlag()) {
            // Another process may have changed the saved data. Load all changed records again.
            for (auto& [name, store] : openedDataStores_) {
                const std::optional<std::string> savedData = database_.read(name);
                if (savedData && savedData != store.savedData) store.loaded = false;
            }
        }
        // First load the saved data of records that could not be read earlier. Otherwise, this flush would overwrite that data.
        for (auto& [name, store] : openedDataStores_)
            if (!store.loaded && !load(name, store)) return false;

        std::map<std::string_view, std::string> changedRecords;
        for (const auto& [name, store] : openedDataStores_) {
            std::string record = packedRecord(store);
            if (record != store.savedData) changedRecords.emplace(name, std::move(record));
        }
        if (changedRecords.empty()) return true;
        if (!database_.write(changedRecords)) return false;
        for (auto& [name, record] : changedRecords) openedDataStores_.find(name)->second.savedData = std::move(record);
        return true;
    }

    bool syncToDisk() override { return flush() && database_.syncToDisk(); }

    void clear(std::string_view name) override {
        DataStore& store = openedDataStores_[std::string(name)];
        store.record.clear();
        store.loaded = true; // otherwise, the next flush() would load the old data again
        const bool isDeleted = database_.ensureOpen() && database_.write(name, {});
        store.savedData = isDeleted ? std::optional<std::string>("") : std::nullopt;
    }

    FlushError lastFlushError() const override {
        if (!database_.isWritable()) return FlushError::ReadOnly;
        return database_.isLocked() ? FlushError::Locked : FlushError::FullDisk;
    }

    LoadError loadErrorOf(std::string_view name) const override {
        const auto entry = openedDataStores_.find(name);
        if (entry == openedDataStores_.end()) return LoadError::None;
        const DataStore& store = entry->second;
        if (!store.loaded) return database_.exists() ? LoadError::Locked : LoadError::None;
        return store.damaged ? LoadError::Damaged : LoadError::None;
    }

    std::vector<std::string> names() const override {
        std::set<std::string> names = database_.names();
        for (const auto& [name, store] : openedDataStores_) names.insert(name);
        return {names.begin(), names.end()};
    }

    std::size_t size(std::string_view name) const override {
        const auto store = openedDataStores_.find(name);
        return store == openedDataStores_.end() ? database_.read(name).value_or("").size() : packedRecord(store->second).size();
    }

private:
    struct DataStore {
        Value record = Value::record();
        // The record's data in the database, in the format of pack(). nullopt: reading or deleting the record has failed, so the
        // data is unknown.
        std::optional<std::string> savedData;
        bool loaded = false, damaged = false;
    };

    // Copies the saved values into the record in memory. Other values that the game has already set in this record are kept. If
    // both have a value with the same name, the saved value wins.
    bool load(const std::string& name, DataStore& store) {
        store.savedData = database_.read(name);
        if (!store.savedData) return false;
        const bool hasNoData = store.savedData->empty();
        const std::optional<Value> savedRecord = hasNoData ? Value::record() : unpack(*store.savedData);
        if (!savedRecord) {
            log::error("The store {} is damaged. Its data is kept under another name", name);
            if (!database_.write(name + " (damaged)", *store.savedData)) return false;
        }
        store.loaded = true;
        const bool mayBeLost = hasNoData && database_.wasRepaired();
        store.damaged = !savedRecord || mayBeLost;
        if (savedRecord)
            for (const auto& [key, value] : savedRecord->members()) store.record.set(key, value);
        return true;
    }
    static std::string packedRecord(const DataStore& store) { return store.record.empty() ? std::string() : pack(store.record); }

    std::map<std::string, DataStore, std::less<>> openedDataStores_;
    mutable Database database_;
};

std::unique_ptr<SqliteDataStores>& instance() {
    static std::unique_ptr<SqliteDataStores> stores;
    return stores;
}

} // namespace

DataStores& dataStores() {
    if (!instance()) instance() = std::make_unique<SqliteDataStores>();
    return *instance();
}

void closeDataStores() { instance().reset(); }

} // namespace rt
