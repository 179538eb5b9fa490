#include "runtime/store/Stores.h"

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

    Statement& bindText(int place, std::string_view text) {
        sqlite3_bind_text64(handle_, place, text.data(), text.size(), SQLITE_TRANSIENT, SQLITE_UTF8);
        return *this;
    }
    Statement& bindBytes(int place, std::string_view bytes) {
        sqlite3_bind_blob64(handle_, place, bytes.data(), bytes.size(), SQLITE_TRANSIENT);
        return *this;
    }
    int step() { return sqlite3_step(handle_); } // returns SQLITE_MISUSE if the statement could not be prepared
    std::string column(int place) const {
        const void* bytes = sqlite3_column_blob(handle_, place);
        return bytes ? std::string(static_cast<const char*>(bytes), std::size_t(sqlite3_column_bytes(handle_, place)))
                     : std::string();
    }

private:
    sqlite3_stmt* handle_ = nullptr;
};

constexpr const char* createTableSql =
    "CREATE TABLE IF NOT EXISTS stores (name TEXT PRIMARY KEY, record BLOB NOT NULL) WITHOUT ROWID";
constexpr std::string_view rescuedFile = "stores.db.rescued"; // file with all records that could be read from a damaged database

// The SQLite database with the saved records. SQLite first writes changes to a second file, the write-ahead log.
class Database {
public:
    ~Database() {
        if (wasReplaced_) runSql("PRAGMA application_id = 0");
        sqlite3_close(handle_);
    }

    // Opens the database if it is not open yet. Returns false if this fails. Each call tries again, because a problem such as a
    // full disk may have been solved.
    bool ensureOpen() {
        // If the database is open only for reading, reopen it as soon as the player has write permission.
        if (handle_ && (sqlite3_db_readonly(handle_, nullptr) != 1 || !isWritable())) return true;
        wasReopened_ = wasReopened_ || handle_;
        close();
        std::error_code error;
        std::filesystem::create_directories(storage().root(), error);
        if (!exists())
            replaceWithRescued(); // if the game was killed while replacing a damaged database, complete the replacement
        if (open()) return true;
        if (!isWritable()) return openForReading();
        if (!vfs_ && hasStorageLock() && !supportsLocks()) {
            log::warn("The player's folder does not support file locks");
            vfs_ = "unix-none";
            if (open()) return true;
        }
        if (damaged_) return rescueRecords() && replaceWithRescued() && open();
        // Reading may still work, for example if the disk quota leaves no room for the write-ahead log.
        return !locked_ && exists() && openForReading();
    }
    // true if a damaged database was replaced by a new one, so some records may be missing. The database keeps this flag until
    // the game ends normally.
    bool wasReplaced() const { return wasReplaced_; }
    // Returns true if a read-only database was reopened since the last call of this function. Another process may have changed
    // the records in the meantime.
    bool takeReopenedFlag() { return std::exchange(wasReopened_, false); }
    bool exists() const { return ::access(databaseFile().c_str(), F_OK) == 0; }
    bool isWritable() const {
        return ::access(storage().root().c_str(), W_OK) == 0 && (!exists() || ::access(databaseFile().c_str(), W_OK) == 0);
    }
    bool isLocked() const { return locked_; }

    bool runSql(const char* sql) {
        if (sqlite3_exec(handle_, sql, nullptr, nullptr, nullptr) == SQLITE_OK) return true;
        return reportFailure();
    }
    // Returns a saved record, or an empty text if nothing is saved under this name. Returns nullopt if reading has failed.
    std::optional<std::string> read(std::string_view name) {
        if (!ensureOpen()) return {};
        Statement row(handle_, "SELECT record FROM stores WHERE name = ?");
        switch (row.bindText(1, name).step()) {
        case SQLITE_ROW: return row.column(0);
        case SQLITE_DONE: return std::string();
        default: reportFailure(); return {};
        }
    }
    // Writes all records or none. If the disk is full, tries again after mergeWriteAheadLog(), which frees space in the
    // write-ahead log.
    bool write(const std::map<std::string_view, std::string>& records) {
        return commit(records) || (mergeWriteAheadLog() && commit(records));
    }
    bool write(std::string_view name, std::string_view record) {
        if (record.empty())
            return Statement(handle_, "DELETE FROM stores WHERE name = ?").bindText(1, name).step() == SQLITE_DONE ||
                   reportFailure();
        Statement row(handle_, "INSERT OR REPLACE INTO stores (name, record) VALUES (?, ?)");
        return row.bindText(1, name).bindBytes(2, record).step() == SQLITE_DONE || reportFailure();
    }
    // Moves the write-ahead log into the database, which makes the data safe from a power cut. Then writes all records to the log
    // again, for two reasons:
    // - The first write after the move is slow. It would otherwise delay the next flush.
    // - If the disk is too full for the next flush, syncToDisk() already returns false, so the problem is noticed early.
    bool syncToDisk() { return mergeWriteAheadLog() && runSql("PRAGMA user_version = 1; UPDATE stores SET name = name"); }
    std::set<std::string> names() {
        std::set<std::string> names;
        if (!ensureOpen()) return names;
        for (Statement row(handle_, "SELECT name FROM stores"); row.step() == SQLITE_ROW;) names.insert(row.column(0));
        return names;
    }

private:
    // Returns true if the player's folder supports file locks. Without file locks, SQLite wrongly reports that another program
    // has locked the database.
    static bool supportsLocks() {
        const std::string name = storage().root() + "/locks";
        const int probe = ::open(name.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, S_IRUSR | S_IWUSR);
        if (probe < 0) return true;
        bool kept = true;
        // Some network file systems allow no write lock after a read lock.
        for (const short kind : {short{F_RDLCK}, short{F_WRLCK}}) {
            struct flock lock {
                .l_type = kind, .l_whence = SEEK_SET, .l_start = 0, .l_len = 1, .l_pid = 0
            };
            kept = kept && ::fcntl(probe, F_SETLK, &lock) == 0;
        }
        ::close(probe); // keep the file, because a full disk quota might prevent creating it again
        return kept;
    }
    std::string databaseFile() const { return storage().root() + "/stores.db"; }
    std::string damagedFile() const { return databaseFile() + ".damaged"; }

    bool openHandle(const std::string& name) {
        return sqlite3_open_v2(name.c_str(), &handle_, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE, vfs_) == SQLITE_OK;
    }
    bool open() {
        damaged_ = false;
        // Milliseconds to wait if another program has locked the database. Wait only at the first attempt. If this attempt fails,
        // each later flush tries to open the database again, and must not delay the game.
        const int timeout = std::exchange(locked_, false) ? 0 : 500;
        // With a write-ahead log (WAL), saving does not delay the game. Without exclusive locking, SQLite would need space for
        // another file even to read the player's progress, which would fail on a full disk.
        if (!openHandle(databaseFile()) || sqlite3_busy_timeout(handle_, timeout) != SQLITE_OK ||
            !runSql("PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL;") ||
            !isUndamaged() || !runSql(createTableSql))
            return close();
        if (Statement mark(handle_, "PRAGMA application_id"); mark.step() == SQLITE_ROW) wasReplaced_ = mark.column(0) == "1";
        // Moving the write-ahead log into the database takes seconds on a busy disk. So SQLite itself does this only when the log
        // reaches 40 MB.
        runSql("PRAGMA wal_autocheckpoint = 10000"); // 10,000 pages of 4 KB
        syncToDisk();
        // Reserve space in the database file. Otherwise, the write-ahead log could not be moved into the database if the disk is
        // full.
        if (!reserveSpace(1 << 20)) {
            // The disk is probably full. syncToDisk() now shrinks the database file, which leaves more space for the write-ahead
            // log.
            reserveSpace(0);
            syncToDisk();
        }
        return true;
    }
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
        const auto log =
            std::filesystem::file_size(databaseFile() + "-wal", error); // if the game was killed, the log is not empty
        const std::string address = "file:" + urlEncode(databaseFile()) + (error || log == 0 ? "?immutable=1" : "?vfs=unix-none");
        if (sqlite3_open_v2(address.c_str(), &handle_, SQLITE_OPEN_READONLY | SQLITE_OPEN_URI, nullptr) == SQLITE_OK &&
            runSql("PRAGMA locking_mode = EXCLUSIVE") && isUndamaged())
            return true;
        return close();
    }
    bool close() {
        sqlite3_close(std::exchange(handle_, nullptr));
        return false;
    }
    bool isUndamaged() {
        Statement check(handle_, "PRAGMA quick_check(1)");
        const int answer = check.step();
        if (answer == SQLITE_ROW && check.column(0) == "ok") return true;
        damaged_ = damaged_ || answer == SQLITE_ROW;
        return reportFailure();
    }
    bool reportFailure() {
        const int code = sqlite3_errcode(handle_);
        damaged_ = damaged_ || code == SQLITE_NOTADB || code == SQLITE_CORRUPT;
        locked_ = code == SQLITE_BUSY;
        log::error("The database of the stores: {}", damaged_ ? "it is damaged" : sqlite3_errmsg(handle_));
        return false;
    }
    // Copies all readable records from a damaged database into the file `rescuedFile`. replaceWithRescued() then replaces the
    // database with this file.
    bool rescueRecords() {
        std::error_code error;
        // There may be an old backup from an earlier rescue. replaceWithRescued() will replace this backup. Delete the old
        // backup's write-ahead log now, because it does not fit the new backup.
        std::filesystem::remove(damagedFile() + "-wal", error);
        if (!openHandle(":memory:") ||
            !runSql("PRAGMA locking_mode = EXCLUSIVE; PRAGMA writable_schema = ON; PRAGMA application_id = 1") ||
            !runSql(createTableSql))
            return close();
        bool complete = Statement(handle_, "ATTACH ? AS old").bindText(1, databaseFile()).step() != SQLITE_BUSY;
        // Reading stops at the damaged place, so read the records forwards and then backwards.
        for (const char* rows :
             {"SELECT name, record FROM old.stores ORDER BY name", "SELECT name, record FROM old.stores ORDER BY name DESC"}) {
            Statement row(handle_, rows);
            int answer = row.step();
            for (; answer == SQLITE_ROW; answer = row.step()) write(row.column(0), row.column(1));
            complete = complete && answer != SQLITE_BUSY; // SQLITE_BUSY: another program has locked the database
        }
        sqlite3_int64 size = 0;
        unsigned char* const bytes = sqlite3_serialize(handle_, "main", &size, 0);
        complete = complete && bytes && storage().write(rescuedFile, {reinterpret_cast<const char*>(bytes), std::size_t(size)});
        sqlite3_free(bytes);
        close();
        return complete;
    }
    // Replaces the damaged database with the file written by rescueRecords(). If the game is killed during the replacement, the
    // next start of the game completes it.
    bool replaceWithRescued() {
        if (!storage().exists(rescuedFile)) return false;
        log::error("The damaged database is kept as {}. The game continues with the data that could be read from it",
                   damagedFile());
        std::error_code error;
        // Move the database first. If the game were killed after moving only the write-ahead log, the database could look
        // undamaged but lack the latest progress.
        for (const char* part : {"", "-wal"}) std::filesystem::rename(databaseFile() + part, damagedFile() + part, error);
        return storage().rename(rescuedFile, "stores.db");
    }

    sqlite3* handle_ = nullptr;
    const char* vfs_ = nullptr; // how SQLite accesses files; null: with file locks; "unix-none": without file locks
    bool damaged_ = false, locked_ = false, wasReplaced_ = false, wasReopened_ = false;
};

class SavedStores : public Stores {
public:
    Value open(std::string_view name) override {
        const auto [found, isNew] = openedStores_.try_emplace(std::string(name));
        if (isNew) load(found->first, found->second);
        return found->second.record;
    }

    bool flush() override {
        if (!database_.ensureOpen()) return false;
        if (database_.takeReopenedFlag())
            for (auto& [name, store] : openedStores_)
                if (const auto saved = database_.read(name); saved && saved != store.savedData) store.loaded = false;
        // First load the saved data of records that could not be read earlier. Otherwise, this flush would overwrite that data.
        for (auto& [name, store] : openedStores_)
            if (!store.loaded && !load(name, store)) return false;

        std::map<std::string_view, std::string> changes;
        for (const auto& [name, store] : openedStores_)
            if (std::string record = packedRecord(store); record != store.savedData) changes.emplace(name, std::move(record));
        if (changes.empty()) return true;

        if (!database_.write(changes)) return false;
        for (auto& [name, record] : changes) openedStores_.find(name)->second.savedData = std::move(record);
        return true;
    }

    bool syncToDisk() override { return flush() && database_.syncToDisk(); }

    void clear(std::string_view name) override {
        Store& store = openedStores_.try_emplace(std::string(name)).first->second;
        store.record.clear();
        store.loaded = true;
        store.savedData.reset();
        if (database_.ensureOpen() && database_.write(name, {})) store.savedData = "";
    }

    FlushError flushError() const override {
        if (!database_.isWritable()) return FlushError::ReadOnly;
        return database_.isLocked() ? FlushError::Locked : FlushError::FullDisk;
    }

    LoadError loadErrorOf(std::string_view name) const override {
        const auto store = openedStores_.find(name);
        if (store == openedStores_.end()) return LoadError::None;
        if (!store->second.loaded) return database_.exists() ? LoadError::Locked : LoadError::None;
        return store->second.damaged ? LoadError::Damaged : LoadError::None;
    }

    std::vector<std::string> names() const override {
        std::set<std::string> names = database_.names();
        for (const auto& [name, store] : openedStores_) names.insert(name);
        return {names.begin(), names.end()};
    }

    std::size_t size(std::string_view name) const override {
        const auto store = openedStores_.find(name);
        return store == openedStores_.end() ? database_.read(name).value_or("").size() : packedRecord(store->second).size();
    }

private:
    struct Store {
        Value record = Value::record();
        // The record's data in the database, in the format of pack(). nullopt: reading or deleting the record has failed, so the
        // data is unknown.
        std::optional<std::string> savedData;
        bool loaded = false, damaged = false;
    };

    // Copies the saved values into the record in memory. Other values that the game has already set in this record are kept. If
    // both have a value with the same name, the saved value wins.
    bool load(const std::string& name, Store& store) {
        store.savedData = database_.read(name);
        if (!store.savedData) return false;
        const std::optional<Value> record = store.savedData->empty() ? Value::record() : unpack(*store.savedData);
        if (!record) {
            log::error("The store {} is damaged. Its data is kept under another name", name);
            if (!database_.write(name + " (damaged)", *store.savedData)) return false;
        }
        store.loaded = true;
        store.damaged = !record || (store.savedData->empty() && database_.wasReplaced());
        if (record)
            for (const auto& [key, value] : record->members()) store.record.set(key, value);
        return true;
    }
    static std::string packedRecord(const Store& store) { return store.record.empty() ? std::string() : pack(store.record); }

    std::map<std::string, Store, std::less<>> openedStores_;
    mutable Database database_;
};

std::unique_ptr<SavedStores>& instance() {
    static std::unique_ptr<SavedStores> stores;
    return stores;
}

} // namespace

Stores& stores() {
    if (!instance()) instance() = std::make_unique<SavedStores>();
    return *instance();
}

void closeStores() { instance().reset(); }

} // namespace rt
