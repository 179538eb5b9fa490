#include "base/Base64.h"
#include "base/CRC32.h"

#include "runtime/data/Json.h"

#include <gtest/gtest.h>

using hollyfen::Base64;
using hollyfen::CRC32;

TEST(Encodings, Base64OutputHasTheFormatTheServerExpects) {
    struct Case {
        std::string text, encoded;
    };
    for (const auto& [text, encoded] : {Case{"", ""},
                                        {"abc", "YWJj"},
                                        {"ab", "YWI="},
                                        {"a", "YQ=="},
                                        {"é", "6Q=="},
                                        {"Ā", "AA=="},
                                        {std::string(57, 'a'), std::string(19, ' ')}}) {
        std::string expected = encoded;
        if (text.size() == 57) {
            expected.clear();
            for (int i = 0; i < 19; ++i) expected += "YWFh";
            expected += '\n';
        }
        EXPECT_EQ(Base64::Encode(text), expected) << text;
    }
    const std::string two = Base64::Encode(std::string(58, 'a'));
    EXPECT_EQ(two.substr(76), "\nYQ==");
}

TEST(Encodings, Base64DecoderSkipsInvalidCharacters) {
    EXPECT_EQ(Base64::Decode("YW\nJj"), "abc");
    EXPECT_EQ(Base64::Decode("YQ"), "a");
    EXPECT_EQ(Base64::Decode("Y"), "");
    EXPECT_EQ(Base64::Decode("YQ==Yg==").size(), 3u) << "characters after \"=\" must be decoded, too";
    EXPECT_EQ(Base64::Decode("w6k="), "é") << "the decoded bytes must not be changed";
}

TEST(Encodings, EncodedNamesKeepUnicodeCharacters) {
    const rt::Value player = rt::Value::record({{"name", "Вера é 😀"}});
    const std::string sent = Base64::Encode(rt::json::write(player, {.asciiOnly = true}));
    EXPECT_EQ(rt::json::parse(Base64::Decode(sent)), player);
}

TEST(Encodings, ChecksumIsTheSameAsInZipFiles) {
    EXPECT_EQ(CRC32::checkSum(""), 0u);
    EXPECT_EQ(CRC32::checkSum("123456789"), 0xcbf43926u);
}
