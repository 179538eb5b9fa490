#include "Workshop.h"

#include "runtime/data/Digest.h"

#include <algorithm>
#include <atomic>
#include <fmt/ranges.h>
#include <fstream>
#include <iterator>
#include <mutex>
#include <thread>

namespace assetc {

std::string readFile(const fs::path& file) {
    std::ifstream stream(file, std::ios::binary);
    std::string content{std::istreambuf_iterator<char>(stream), {}};
    if (!stream.is_open() || stream.bad()) throw Fault(fmt::format("{}: cannot be read", file.string()));
    return content;
}

std::string fileAndLineOf(const fs::path& file, std::string_view source, std::ptrdiff_t offset) {
    const auto end = source.begin() + std::clamp<std::ptrdiff_t>(offset, 0, std::ssize(source));
    return fmt::format("{}:{}", file.string(), 1 + std::count(source.begin(), end, '\n'));
}

std::vector<fs::path> filesBelow(const fs::path& folder, std::string_view extension) {
    std::vector<fs::path> files;
    if (!fs::is_directory(folder)) return files;
    for (const auto& entry : fs::recursive_directory_iterator(folder))
        if (entry.is_regular_file() && entry.path().string().ends_with(extension)) files.push_back(entry.path());
    std::sort(files.begin(), files.end());
    return files;
}

// Does several jobs at the same time, on all processor cores. Calls work(0) to work(count - 1), and returns when all jobs are
// done. If a job fails, the others still run. At the end, throws one Fault with the messages of all failed jobs.
void runInParallel(std::size_t count, const std::function<void(std::size_t)>& work) {
    std::atomic<std::size_t> next = 0;      // number of the next job
    std::vector<std::string> faults(count); // the error message of each job; empty: no error

    // Each thread calls this function. It does one job after the other, until no job is left.
    const auto takeJobs = [&] {
        for (std::size_t job = next++; job < count; job = next++) {
            try {
                work(job);
            } catch (const std::exception& fault) {
                faults[job] = fault.what();
            }
        }
    };

    // Start the threads. This thread also does jobs, so one thread less is needed. At the end of this block, the destructor of
    // `helpers` waits until all threads have finished.
    {
        std::vector<std::jthread> helpers;
        const std::size_t cores = std::max(1U, std::thread::hardware_concurrency());
        for (std::size_t i = 1; i < std::min(cores, count); ++i) helpers.emplace_back(takeJobs);
        takeJobs();
    }

    // Throw an exception if jobs have failed. First remove the empty messages of all other jobs.
    std::erase(faults, std::string());
    // Remove repeated messages, because several jobs in a row may use the same faulty drawing.
    faults.erase(std::unique(faults.begin(), faults.end()), faults.end());
    if (!faults.empty()) throw Fault(fmt::format("{}", fmt::join(faults, "\n")));
}

void SourceDigest::add(std::string_view name, std::string_view content) {
    sourceList_ += fmt::format("{} {} {}\n", name, content.size(), rt::sha1(content));
}

void SourceDigest::addFolder(const fs::path& folder) {
    for (const fs::path& file : filesBelow(folder)) add(file.lexically_relative(folder).string(), readFile(file));
}

std::string SourceDigest::digest() const { return rt::sha1(sourceList_); }

bool BuildHistory::isUpToDate(const std::string& product, const std::string& digest) const {
    const fs::path mark = folder_ / product;
    return fs::exists(mark) && readFile(mark) == digest;
}

void BuildHistory::remove(const std::string& product) const { fs::remove(folder_ / product); }

void BuildHistory::set(const std::string& product, const std::string& digest) const { writeFile(folder_ / product, digest); }

// Writes a file, or replaces an old file. Creates the file's folder if necessary.
void writeFile(const fs::path& file, std::string_view content) {
    if (file.has_parent_path()) fs::create_directories(file.parent_path());

    // First write the content into a temporary file. If the program is interrupted, the old file stays complete.
    const fs::path unfinished = file.string() + ".unfinished";
    std::ofstream stream(unfinished, std::ios::binary);
    stream.write(content.data(), std::streamsize(content.size()));
    stream.close();
    if (!stream) throw Fault(fmt::format("{}: cannot be written", file.string()));

    // Replace the old file.
    fs::rename(unfinished, file);
}

bool hasContent(const fs::path& file, std::string_view content) {
    return fs::exists(file) && fs::file_size(file) == content.size() && readFile(file) == content;
}

bool writeIfChanged(const fs::path& file, std::string_view content) {
    if (hasContent(file, content)) return false;
    writeFile(file, content);
    return true;
}

} // namespace assetc
