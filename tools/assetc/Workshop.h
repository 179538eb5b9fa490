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

// Something in the art that a person has to mend. The message names the file, and the line where there is one; several faults
// stand on a line each.
struct Fault : std::runtime_error {
    using std::runtime_error::runtime_error;
};

std::string readFile(const fs::path& file);                                               // a fault when it cannot be read
std::string lineOf(const fs::path& file, std::string_view source, std::ptrdiff_t offset); // "file:line"
std::vector<fs::path> filesBelow(const fs::path& folder,
                                 std::string_view extension = {}); // in name order; none when it is missing

// Calls work(0) to work(count - 1) on all cores. Faults do not stop the others: they are thrown together at the end.
void inParallel(std::size_t count, const std::function<void(std::size_t)>& work);

// What went into a file, as a digest.
class Ingredients {
public:
    void add(std::string_view name, std::string_view content);
    void addFolder(const fs::path& folder);
    std::string digest() const;

private:
    std::string all_;
};

// Remembers from what each product was made, so that only what has changed is made again. A mark is taken away before its files
// are touched and comes back when they are complete: a run that is cut off leaves nothing that looks finished.
class Marks {
public:
    explicit Marks(fs::path folder) : folder_(std::move(folder)) {}
    bool fresh(const std::string& product, const std::string& digest) const;
    void remove(const std::string& product) const;
    void set(const std::string& product, const std::string& digest) const;

private:
    fs::path folder_;
};

// Written beside the old file, which it then replaces; the folder is made if needed.
void writeFile(const fs::path& file, std::string_view content);
bool holds(const fs::path& file, std::string_view content);          // exactly this
bool writeIfChanged(const fs::path& file, std::string_view content); // whether it had changed

} // namespace assetc
