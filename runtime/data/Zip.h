#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace rt::zip {

struct Entry {
    // The relative path as stored in the archive, with "/" as separator. It never leads out of the target folder.
    std::string name;
    std::string data;
    bool folder = false;
};

// Unpacks the whole archive into memory and skips entries whose path would lead out of the target folder. None if the archive is
// damaged or has more than `limit` bytes when unpacked.
std::optional<std::vector<Entry>> read(std::string_view archive, std::size_t limit = std::size_t(512) << 20);
// Returns the names of all entries as stored, including the entries that `read` skips; none: this is not a ZIP archive. For
// callers that reject the whole archive because of one bad name.
std::optional<std::vector<std::string>> names(std::string_view archive);
std::string write(const std::vector<Entry>& entries); // the same entries always give the same bytes

} // namespace rt::zip
