#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace rt::zip {

struct Entry {
    // Relative path, with "/" as separator. A path returned by `read` never leads out of the folder to which the entry is saved.
    std::string name;
    std::string data;
    bool isFolder = false;
};

// Unpacks the archive into memory. Skips entries with an unsafe path, such as "../file". Returns nullopt if the archive is
// damaged or contains more than `limit` bytes.
std::optional<std::vector<Entry>> read(std::string_view archive, std::size_t limit = std::size_t(512) << 20);
// Returns the names of all entries, including entries with an unsafe path. Returns nullopt if `archive` is not a ZIP archive.
std::optional<std::vector<std::string>> entryNames(std::string_view archive);
// Returns the bytes of a new archive; empty: an error has occurred. The same entries always give the same bytes.
std::string write(const std::vector<Entry>& entries);

} // namespace rt::zip
