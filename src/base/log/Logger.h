#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// Collects lines and writes them in blocks, so that frequent logging costs no file access for each line. What was not written
// when the process dies is lost, so whoever owns it writes it now and then.
class Logger {
public:
    static constexpr std::size_t MAX_CHARACTERS = 10240; // a longer buffer is written at once
    static constexpr const char* FILE_NAME = "log.txt";
    static constexpr const char* OLD_FILE_NAME = "log.old.txt";

    Logger(); // the last run's file becomes the old one
    void write(const std::string& line);
    void writeBufferToFile();
    rt::Value getData() const;

private:
    static rt::Value readDataFromFile(const char* file);
    void append(const std::string& line);
    void dropOldest();

    std::string buffer_;
    std::size_t characters_ = 0; // in the buffer
    bool writing_ = false;       // a failing write is logged too
    bool failing_ = false;       // the last write did
};

} // namespace hollyfen
