#include "base/log/Log.h"

#include "base/log/Logger.h"
#include "runtime/SteppedApp.h"
#include "runtime/data/Log.h"
#include "runtime/data/Utf8.h"
#include "runtime/store/Files.h"

using hollyfen::Log;
using hollyfen::Logger;

namespace {

class LogTest : public SteppedApp {
protected:
    static std::string logText() { return rt::storage().read(Logger::FILE_NAME).value_or(""); }
    static std::string flushedLogText() {
        Log::writeBufferToFile();
        return logText();
    }
};

} // namespace

TEST_F(LogTest, EachLineBeginsWithItsTime) {
    rt::app().runFor(1.5);
    Log::add("plain", 7, true, rt::Value("text"));
    Log::e("Sound not found:", "boo");
    Log::add("x", "a tag of its own");
    Log::add("two\nlines");
    Log::add();
    Log::e(static_cast<const char*>(nullptr), "nobody reads this");
    Log::add("", "nor this");
    rt::log::warn("from below {}", 1);
    const std::string text = flushedLogText();
    const std::string lines = text.substr(text.find('\n') + 1); // without the first line, which contains the date
    EXPECT_EQ(lines, "1.500 plain 7 true text\n1.500 E: Sound not found: boo\n1.500 x: a tag of its own\n1.500 two\nlines\n1.500 "
                     "W: from below 1\n");
}

TEST_F(LogTest, PreviousLogIsKept) {
    rt::storage().write(Logger::FILE_NAME, "the last run");
    Log::add("this run");
    Log::writeBufferToFile();
    const rt::Value logs = Log::getLoggerData();
    EXPECT_EQ(logs["oldLog"].text(), "the last run");
    EXPECT_NE(logs["log"].text().find("this run"), std::string::npos);
}

TEST_F(LogTest, PreviousLogIsEmptyIfGameWasKilledBeforeWritingIt) {
    rt::storage().write(Logger::FILE_NAME, "a clean run");
    const Logger killedEarly, next;
    EXPECT_EQ(next.getData()["oldLog"].text(), "");
}

TEST_F(LogTest, ErrorsAreWrittenImmediately) {
    Log::add("before");
    EXPECT_EQ(logText().find("before"), std::string::npos);
    Log::e("stumbled");
    EXPECT_NE(logText().find("stumbled"), std::string::npos);
}

TEST_F(LogTest, LinesAreWrittenInBlocks) {
    Logger logger;
    logger.writeBufferToFile();
    const std::size_t date = logText().size();
    logger.write("123456789"); // these are ten characters, including the line break
    logger.writeBufferToFile();
    EXPECT_EQ(logText().size(), date) << "a very short buffer must not be written to the file";
    logger.write(std::string(Logger::MAX_CHARACTERS - 11, '-'));
    EXPECT_EQ(logText().size(), date) << "a buffer that is exactly full must not be written yet";
    logger.write("");
    EXPECT_EQ(logText().size(), date + Logger::MAX_CHARACTERS + 1);
}

TEST_F(LogTest, OldestLinesAreDroppedIfFileCannotBeWritten) {
    Logger logger;
    rt::storage().remove(Logger::FILE_NAME);
    // A folder with the name of the log file prevents the logger from writing this file.
    std::filesystem::create_directories(rt::storage().rootFolder() + "/" + Logger::FILE_NAME);
    for (int i = 0; i < 5000; ++i) logger.write("line " + std::to_string(i));
    std::filesystem::remove_all(rt::storage().rootFolder() + "/" + Logger::FILE_NAME);
    logger.writeBufferToFile();
    const std::string text = logText();
    EXPECT_LE(text.size(), Logger::MAX_CHARACTERS + 100);
    EXPECT_TRUE(text.ends_with("line 4999\n"));
    EXPECT_TRUE(text.starts_with("line ")) << "the logger must only drop whole lines";
}

TEST_F(LogTest, LongJsonIsShortenedInTheLog) {
    EXPECT_EQ(Log::shortenedJson(R"({"a": {"levels": [1, 2, 3]}, "b": 1})"), R"({"a":{"levels":"[LEVELS_INFO]"},"b":1} ...)");
    rt::Value longList = rt::Value::list();
    for (int i = 0; i < 3000; ++i) longList.push("ё");
    EXPECT_EQ(rt::utf8::length(Log::shortenedJson(longList)), 3004u);
    EXPECT_THROW(Log::shortenedJson("no json"), std::runtime_error);
}
