#include "runtime/data/Zip.h"

#include "runtime/data/Log.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <utility>
#include <zip.h>

namespace rt::zip {

namespace {

struct Close {
    void operator()(zip_t* archive) const { zip_discard(archive); }
    void operator()(zip_file_t* file) const { zip_fclose(file); }
    void operator()(zip_source_t* source) const { zip_source_free(source); }
};
template <class T>
using Handle = std::unique_ptr<T, Close>;

// Returns true if a file from an archive may be saved under this name. A name such as "../file" would lead out of the folder into
// which the archive is unpacked. A damaged or malicious archive could then overwrite any file of the player.
bool staysInsideFolder(std::string_view name) {
    // Reject names that begin at the root of the disk, such as "/file" or "C:file". Also reject backslashes, which separate
    // folders on Windows.
    const bool hasDriveLetter = name.size() > 1 && name[1] == ':';
    if (name.empty() || name.front() == '/' || hasDriveLetter || name.find('\\') != name.npos) return false;

    // Go through the parts between the slashes. None of them may be "..".
    for (std::size_t start = 0; start <= name.size();) {
        const std::size_t end = std::min(name.find('/', start), name.size());
        if (name.substr(start, end - start) == "..") return false;
        start = end + 1;
    }
    return true;
}

// Unpacks one file of the archive into `data`. `index` is the file's position in the archive. Returns false if the file is
// damaged or has more than `limit` bytes.
bool unpackFile(zip_t* archive, zip_uint64_t index, std::size_t limit, std::string& data) {
    const Handle<zip_file_t> file(zip_fopen_index(archive, index, 0));
    if (!file) return false;

    // Unpack the file in blocks of 64 KB. Count the unpacked bytes, because the size stated in the archive may be wrong.
    char buffer[1 << 16];
    for (;;) {
        const zip_int64_t readBytes = zip_fread(file.get(), buffer, sizeof buffer);
        if (readBytes == 0) return true; // the end of the file; libzip has checked the checksum
        if (readBytes < 0 || data.size() + std::size_t(readBytes) > limit) return false; // negative: the file is damaged
        data.append(buffer, std::size_t(readBytes));
    }
}

Handle<zip_t> openArchive(std::string_view bytes) {
    Handle<zip_source_t> source(zip_source_buffer_create(bytes.data(), bytes.size(), 0, nullptr));
    Handle<zip_t> archive(source ? zip_open_from_source(source.get(), ZIP_RDONLY, nullptr) : nullptr);
    if (archive) source.release(); // the archive now owns the source
    return archive;
}

// Adds a file or folder to a new archive. Returns false if an error has occurred.
bool addEntry(zip_t* archive, const Entry& entry) {
    zip_int64_t index = -1; // the position of the new entry in the archive; negative: an error has occurred
    if (entry.isFolder) {
        index = zip_dir_add(archive, entry.name.c_str(), ZIP_FL_ENC_UTF_8);
    } else {
        // `data` refers to the file's contents. The archive owns `data` and frees it later. Only if the call fails, free it here.
        zip_source_t* data = zip_source_buffer(archive, entry.data.data(), entry.data.size(), 0);
        index = zip_file_add(archive, entry.name.c_str(), data, ZIP_FL_ENC_UTF_8 | ZIP_FL_OVERWRITE);
        if (index < 0) zip_source_free(data);
    }
    if (index < 0) return false;

    // Date all entries 1 January 1980. Then the same files always give the same archive, whenever it is written.
    constexpr zip_uint16_t midnight = 0, firstDay = 1 << 5 | 1; // years since 1980 << 9 | month << 5 | day
    zip_file_set_dostime(archive, zip_uint64_t(index), midnight, firstDay, 0);
    return true;
}

// Creates an empty archive. closeArchive() writes it to `target`, which still belongs to the caller.
Handle<zip_t> createArchiveIn(zip_source_t* target) {
    zip_source_keep(target); // adds a reference for the archive
    Handle<zip_t> archive(zip_open_from_source(target, ZIP_CREATE | ZIP_TRUNCATE, nullptr));
    if (!archive) zip_source_free(target); // removes this reference
    return archive;
}

bool closeArchive(Handle<zip_t> archive) { // false: an error has occurred
    if (zip_close(archive.get()) != 0) return false;
    archive.release(); // zip_close() has freed the archive
    return true;
}

std::string readAll(zip_source_t* source) { // empty: an error has occurred
    zip_stat_t info;
    if (zip_source_stat(source, &info) != 0 || zip_source_open(source) != 0) return {};
    std::string bytes(info.size, '\0');
    const zip_int64_t bytesRead = zip_source_read(source, bytes.data(), bytes.size());
    zip_source_close(source);
    return bytesRead == zip_int64_t(bytes.size()) ? bytes : std::string();
}

} // namespace

// Returns the names of all files and folders in a ZIP archive, without unpacking them. `bytes` is the contents of the archive.
// Returns nothing if this is not a ZIP archive.
std::optional<std::vector<std::string>> entryNames(std::string_view bytes) {
    const Handle<zip_t> archive = openArchive(bytes);
    if (!archive) return {};
    std::vector<std::string> names;
    for (zip_int64_t i = 0; i < zip_get_num_entries(archive.get(), 0); ++i) {
        const char* const name = zip_get_name(archive.get(), zip_uint64_t(i), ZIP_FL_ENC_GUESS);
        names.emplace_back(name ? name : "");
    }
    return names;
}

// Unpacks a ZIP archive into memory, for example the pictures that the game has downloaded. `bytes` is the contents of the
// archive. Returns nothing if the archive is damaged, or if its files have more than `limit` bytes together.
std::optional<std::vector<Entry>> read(std::string_view bytes, std::size_t limit) {
    const Handle<zip_t> archive = openArchive(bytes);
    if (!archive) return {};

    std::vector<Entry> entries;
    const zip_int64_t count = zip_get_num_entries(archive.get(), 0);
    for (zip_int64_t i = 0; i < count; ++i) {
        // Skip files that would be saved outside the target folder, such as "../file".
        const char* name = zip_get_name(archive.get(), zip_uint64_t(i), ZIP_FL_ENC_GUESS);
        if (!name || !staysInsideFolder(name)) {
            log::warn("An archive entry that leads outside the folder is left out: {}", name ? name : "(no name)");
            continue;
        }

        // Unpack the file. In a ZIP archive, the name of a folder ends with a slash.
        Entry entry{.name = name, .data = {}, .isFolder = std::string_view(name).ends_with('/')};
        if (!entry.isFolder && !unpackFile(archive.get(), zip_uint64_t(i), limit, entry.data)) return {};
        limit -= entry.data.size(); // the number of bytes that the other files may still have
        entries.push_back(std::move(entry));
    }
    return entries;
}

// Creates a ZIP archive in memory and returns its bytes. Returns an empty text if an error has occurred.
std::string write(const std::vector<Entry>& entries) {
    // Create an empty archive. `target` is the memory into which the finished archive is written.
    const Handle<zip_source_t> target(zip_source_buffer_create(nullptr, 0, 0, nullptr));
    if (!target) return {};
    Handle<zip_t> archive = createArchiveIn(target.get());
    if (!archive) return {};

    // Add all files and folders.
    for (const Entry& entry : entries)
        if (!addEntry(archive.get(), entry)) return {};

    // The library compresses the files and writes the archive only when the archive is closed.
    const bool isWritten = closeArchive(std::move(archive));
    return isWritten ? readAll(target.get()) : std::string();
}

} // namespace rt::zip
