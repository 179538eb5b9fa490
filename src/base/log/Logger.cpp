#include "base/log/Logger.h"

#include "runtime/anim/Time.h"
#include "runtime/data/Utf8.h"
#include "runtime/store/Files.h"

#include <ctime>
#include <fmt/chrono.h>

namespace hollyfen {
namespace {

constexpr std::size_t maxSkippedBufferLength = 10; // a buffer with at most this many characters is not written

std::string localDate() {
    const int zone = rt::timeZoneMinutes();
    const std::time_t local = std::time_t(rt::wallClock()) + zone * 60;
    return fmt::format("{:%a %b %d %H:%M:%S} GMT{}{:02}{:02} {:%Y}", fmt::gmtime(local), zone < 0 ? "-" : "+",
                       std::abs(zone) / 60, std::abs(zone) % 60, fmt::gmtime(local));
}

} // namespace

Logger::Logger() {
    if (rt::storage().exists(FILE_NAME)) rt::storage().rename(FILE_NAME, OLD_FILE_NAME);
    // Create the file now. Otherwise, the next start might find no file to rename, and OLD_FILE_NAME would keep an older log.
    rt::storage().append(FILE_NAME, "");
    append(localDate());
}

void Logger::write(const std::string& line) {
    append(line);
    if (characterCount_ > MAX_CHARACTERS) writeBufferToFile();
}

void Logger::append(const std::string& line) {
    buffer_ += line + '\n';
    characterCount_ += rt::utf8::length(line) + 1;
}

void Logger::writeBufferToFile() {
    if (characterCount_ <= maxSkippedBufferLength || isWriting_) return;
    isWriting_ = true;
    const std::size_t bytes = buffer_.size();
    const bool written = rt::storage().append(FILE_NAME, buffer_);
    isWriting_ = false;
    if (written) {
        buffer_.erase(0, bytes); // keep lines that were added during the write
        characterCount_ = rt::utf8::length(buffer_);
        lastWriteFailed_ = false;
        return;
    }
    if (std::exchange(lastWriteFailed_, true))
        buffer_.resize(bytes); // if writing fails repeatedly, keep only the first error message
    characterCount_ = rt::utf8::length(buffer_);
    if (characterCount_ > MAX_CHARACTERS) dropOldestLines();
}

// Drops the older half of the buffer. Otherwise, every new line would cause another attempt to write the full buffer.
void Logger::dropOldestLines() {
    const std::size_t line = buffer_.find('\n', buffer_.size() / 2);
    buffer_.erase(0, line == std::string::npos ? line : line + 1);
    characterCount_ = rt::utf8::length(buffer_);
}

rt::Value Logger::getData() const {
    return rt::Value::record({{"log", readDataFromFile(FILE_NAME)}, {"oldLog", readDataFromFile(OLD_FILE_NAME)}});
}

rt::Value Logger::readDataFromFile(const char* file) {
    const auto text = rt::storage().read(file);
    return text ? rt::Value(*text) : rt::Value(nullptr);
}

} // namespace hollyfen
