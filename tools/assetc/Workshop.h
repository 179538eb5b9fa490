#pragma once

#include <cstddef>
#include <filesystem>
#include <functional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

// Functions and classes that all parts of the asset compiler use.
namespace assetc {

namespace fs = std::filesystem;

// An error that the user must correct, usually a mistake in a drawing. The message names the file and, if possible, the line.
struct Fault : std::runtime_error {
    using std::runtime_error::runtime_error;
};

std::string readFile(const fs::path& file); // throws a Fault if the file cannot be read
// Returns the name of the file and the number of the line that contains the character `source[offset]`, as in "bug.svg:3".
std::string fileAndLineOf(const fs::path& file, std::string_view source, std::ptrdiff_t offset);
// Returns all files with this extension in the folder and its subfolders, sorted by path. A missing folder counts as empty.
std::vector<fs::path> filesBelow(const fs::path& folder, std::string_view extension = {});

// Calls work(0) to work(count - 1) on all cores. At the end, throws one Fault with the messages of all exceptions.
void runInParallel(std::size_t count, const std::function<void(std::size_t)>& work);

// Computes one digest of all source files from which a product, such as an atlas, is made.
class SourceDigest {
public:
    void add(std::string_view name, std::string_view content);
    void addFolder(const fs::path& folder);
    std::string digest() const;

private:
    std::string sourceList_;
};

// Remembers from which source files each product was made, so that the next run can skip products that are up to date.
class BuildHistory {
public:
    explicit BuildHistory(fs::path folder) : folder_(std::move(folder)) {}
    // Returns true if the product, such as an atlas, was last made from source files with this digest.
    bool isUpToDate(const std::string& product, const std::string& digest) const;
    // Call remove() before you write a product, and set() afterwards. Otherwise, an incomplete product could seem up to date.
    void remove(const std::string& product) const;
    void set(const std::string& product, const std::string& digest) const;

private:
    fs::path folder_;
};

// Writes or replaces the file atomically. Creates the file's folder if necessary.
void writeFile(const fs::path& file, std::string_view content);
bool hasContent(const fs::path& file, std::string_view content);
bool writeIfChanged(const fs::path& file, std::string_view content); // true if the file was written

} // namespace assetc
