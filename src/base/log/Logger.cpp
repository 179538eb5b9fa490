#include "base/log/Logger.h"

#include "runtime/anim/Time.h"
#include "runtime/data/Utf8.h"
#include "runtime/store/Files.h"

#include <ctime>
#include <fmt/chrono.h>
#include <utility>

namespace hollyfen {
namespace {

constexpr std::size_t minCharactersToWrite = 11; // a shorter buffer is not worth a write

std::string localDate() {
    const int zoneMinutes = rt::timeZoneMinutes();
    const char* const sign = zoneMinutes < 0 ? "-" : "+";
    const int hours = std::abs(zoneMinutes) / 60, minutes = std::abs(zoneMinutes) % 60;
    const std::tm local = fmt::gmtime(std::time_t(rt::wallClock()) + zoneMinutes * 60);
    return fmt::format("{:%a %b %d %H:%M:%S} GMT{}{:02}{:02} {:%Y}", local, sign, hours, minutes, local);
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

// The logger collects new lines in `buffer_`. This function moves them to the log file. If the file cannot be written, the lines
// stay in the buffer, and the next call tries again.
void Logger::writeBufferToFile() {
    if (characterCount_ < minCharactersToWrite) return; // there is hardly anything to write
    if (isWriting_) return; // if the file cannot be written, the storage logs an error, which calls this function again

    // Take the lines out of the buffer, and append them to the file.
    const std::string lines = std::exchange(buffer_, "");
    isWriting_ = true;
    const bool isWritten = rt::storage().append(FILE_NAME, lines);
    isWriting_ = false;

    if (!isWritten) putBackIntoBuffer(lines);
    lastWriteFailed_ = !isWritten;
    characterCount_ = rt::utf8::length(buffer_);
}

// Called if these lines could not be written to the file. The buffer only contains the message about this error.
void Logger::putBackIntoBuffer(const std::string& lines) {
    // If the previous attempt has failed too, do not add another such message. One is enough.
    const std::string newError = lastWriteFailed_ ? "" : buffer_;
    buffer_ = lines + newError;

    const bool isTooLong = rt::utf8::length(buffer_) > MAX_CHARACTERS; // after many failures
    if (isTooLong) dropOldestLines();
}

// Drops the older half of the buffer. Otherwise, every new line would cause another attempt to write the full buffer.
void Logger::dropOldestLines() {
    const std::size_t lineEnd = buffer_.find('\n', buffer_.size() / 2);
    if (lineEnd == std::string::npos)
        buffer_.clear();
    else
        buffer_.erase(0, lineEnd + 1);
}

rt::Value Logger::getData() const {
    return rt::Value::record({{"log", readDataFromFile(FILE_NAME)}, {"oldLog", readDataFromFile(OLD_FILE_NAME)}});
}

rt::Value Logger::readDataFromFile(const char* file) {
    const auto text = rt::storage().read(file);
    return text ? rt::Value(*text) : rt::Value(nullptr);
}

} // namespace hollyfen
