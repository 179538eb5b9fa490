#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace rt::zip {

struct Entry {
    std::string name; // as stored: relative, "/" between folders; entries that would leave the target folder are never listed
    std::string data;
    bool folder = false;
};

// The whole archive in memory; none when it is damaged or holds more than `limit` unpacked bytes.
std::optional<std::vector<Entry>> read(std::string_view archive, std::size_t limit = std::size_t(512) << 20);
// The names of all entries as stored, also of those that `read` leaves out; none when it is no archive. For who refuses it whole.
std::optional<std::vector<std::string>> names(std::string_view archive);
std::string write(const std::vector<Entry>& entries); // the same entries give the same bytes

} // namespace rt::zip
