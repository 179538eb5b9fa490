#pragma once

#include <cstddef>
#include <filesystem>
#include <functional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

// What all parts of the asset compiler share.
namespace assetc {

namespace fs = std::filesystem;

// An error in the art that a person must correct. The message names the file and, if known, the line. If there are several
// errors, each has its own line in the message.
struct Fault : std::runtime_error {
    using std::runtime_error::runtime_error;
};

std::string readFile(const fs::path& file);                                               // throws a Fault if it cannot be read
std::string lineOf(const fs::path& file, std::string_view source, std::ptrdiff_t offset); // "file:line"
std::vector<fs::path> filesBelow(const fs::path& folder,
                                 std::string_view extension = {}); // sorted by name; empty if the folder is missing

// Calls work(0) to work(count - 1) on all cores. If some calls throw a Fault, the others continue; all faults are thrown together
// at the end.
void inParallel(std::size_t count, const std::function<void(std::size_t)>& work);

// Computes a digest of everything that a file is made from.
class Ingredients {
public:
    void add(std::string_view name, std::string_view content);
    void addFolder(const fs::path& folder);
    std::string digest() const;

private:
    std::string all_;
};

// Stores a mark for each product: the digest of everything that it was made from. So only changed products are made again. Remove
// the mark before you write the files of a product, and set it when they are complete. Then an interrupted run leaves no
// incomplete product that seems up to date.
class Marks {
public:
    explicit Marks(fs::path folder) : folder_(std::move(folder)) {}
    bool fresh(const std::string& product, const std::string& digest) const;
    void remove(const std::string& product) const;
    void set(const std::string& product, const std::string& digest) const;

private:
    fs::path folder_;
};

// Replaces the file atomically. Creates the folder if necessary.
void writeFile(const fs::path& file, std::string_view content);
bool holds(const fs::path& file, std::string_view content);          // true if the file has exactly this content
bool writeIfChanged(const fs::path& file, std::string_view content); // true if the file was written

} // namespace assetc
