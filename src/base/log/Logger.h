#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// Collects lines and writes them to the log file in blocks. Call `writeBufferToFile` regularly, because a killed process loses
// its buffer.
class Logger {
public:
    static constexpr std::size_t MAX_CHARACTERS = 10240; // a longer buffer is written immediately
    static constexpr const char* FILE_NAME = "log.txt";
    static constexpr const char* OLD_FILE_NAME = "log.old.txt";

    Logger(); // renames the log of the previous run to OLD_FILE_NAME
    void write(const std::string& line);
    void writeBufferToFile();
    rt::Value getData() const;

private:
    static rt::Value readDataFromFile(const char* file);
    void append(const std::string& line);
    void putBackIntoBuffer(const std::string& lines);
    void dropOldestLines();

    std::string buffer_;
    std::size_t characterCount_ = 0;
    bool isWriting_ = false; // prevents recursion, because a failed write logs an error
    bool lastWriteFailed_ = false;
};

} // namespace hollyfen
