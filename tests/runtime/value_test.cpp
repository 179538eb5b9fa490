#include "runtime/data/Digest.h"
#include "runtime/data/Json.h"
#include "runtime/data/Random.h"
#include "runtime/data/Utf8.h"
#include "runtime/data/Xml.h"

#include <algorithm>
#include <gtest/gtest.h>

using namespace rt;

TEST(Value, AssignedListIsNotCopied) {
    Value save = Value::record({{"boosters", Value::list({1})}});
    Value model = save["boosters"];
    const Value before = save.copy();
    model.push(2);
    EXPECT_EQ(save["boosters"], Value::list({1, 2}));
    EXPECT_TRUE(save["boosters"].isSameObject(model));
    EXPECT_EQ(before["boosters"], Value::list({1}));
    save["boosters"].clear();
    EXPECT_TRUE(model.empty());
}

TEST(Value, ConvertsToRequestedTypeOrReturnsFallback) {
    struct Case {
        Value value;
        bool boolean;
        int integer;
        std::string text;
    };
    const Case cases[] = {
        {{}, true, -1, "none"},
        {nullptr, true, -1, "none"},
        {"12", true, 12, "12"},
        {" 7.9 ", true, 7, " 7.9 "},
        {"12 apples", true, -1, "12 apples"},
        {"", false, -1, ""},
        {"0", false, 0, "0"},
        {"false", false, -1, "false"},
        {-2.9, true, -2, "-2.9"},
        {1e300, true, std::numeric_limits<int>::max(), "1e+300"},
        {100000000000000000.0, true, std::numeric_limits<int>::max(), "100000000000000000"},
        {0.00001, true, 0, "0.00001"},
        {Value::list({1}), true, -1, "none"},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(c.value.boolean(true), c.boolean) << json::write(c.value);
        EXPECT_EQ(c.value.integer(-1), c.integer) << json::write(c.value);
        EXPECT_EQ(c.value.text("none"), c.text);
    }
}

TEST(Value, RecordWithManyKeysKeepsTheirOrder) {
    Value record = Value::record();
    for (int i = 0; i < 1000; ++i) record.set(std::to_string(i), i);
    for (int i = 0; i < 1000; i += 3) EXPECT_TRUE(record.remove(std::to_string(i)));
    record.set("1", "changed");
    for (int i = 0; i < 1000; ++i) EXPECT_EQ(record.has(std::to_string(i)), i % 3 != 0);
    EXPECT_EQ(record.members().front().second, "changed");
    EXPECT_EQ(record.members().back().first, "998");
}

TEST(Json, LastValueOfADuplicateKeyIsKept) {
    const auto value = json::parse(R"({"z": 1, "a": [true, null, -0.5, "\u0451\ud83c\udf45"], "z": 3000000000})");
    ASSERT_TRUE(value);
    EXPECT_EQ(json::write(*value), R"({"z":3000000000,"a":[true,null,-0.5,"ё🍅"]})");
    EXPECT_EQ(json::write((*value)["a"], {.asciiOnly = true}), R"([true,null,-0.5,"\u0451\ud83c\udf45"])");
    EXPECT_EQ(json::write(Value::record({{"gone", Value()}, {"at", Value::Date{1500}}})), R"({"at":1500})");
}

TEST(Json, HugeIntegersBecomeText) {
    const auto ids =
        json::parse("[9007199254740991, 9007199254740993, -9007199254740993, 10200000000000000001, 99999999999999999999999]");
    ASSERT_TRUE(ids);
    EXPECT_EQ(*ids, Value::list({9007199254740991.0, "9007199254740993", "-9007199254740993", "10200000000000000001",
                                 "99999999999999999999999"}));
}

TEST(Json, InvalidCharactersAreReplaced) {
    const auto value = json::parse("[\"Ren\xe9\", "
                                   R"("\ud83c", "\udf45\ud83c\udf45", "\\ud83c"])");
    ASSERT_TRUE(value);
    EXPECT_EQ(*value, Value::list({"Ren\uFFFD", "\uFFFD", "\uFFFD🍅", "\\ud83c"}));
}

TEST(Json, ErrorsContainTheLineNumber) {
    for (const std::string& text : {std::string(), std::string("{\"a\": 1"), std::string("[1,]"), std::string("{} {}"),
                                    std::string("[\xff]"), std::string("1e999"), std::string(100'000, '[')}) {
        std::string error;
        EXPECT_FALSE(json::parse(text, &error)) << text;
        EXPECT_FALSE(error.empty());
    }
    std::string error;
    json::parse("{\n\"a\": oops}", &error);
    EXPECT_NE(error.find("line 2"), std::string::npos) << error;
}

TEST(Utf8, SortsByUtf16CodeUnits) {
    // In UTF-16, the first code unit of the tomato emoji is smaller than the fullwidth tilde, so the tomato comes first.
    std::vector<std::string> texts = {"～", "б", "a", "", "🍅", "ab", "🍄"};
    std::sort(texts.begin(), texts.end(), utf8::lessUtf16);
    EXPECT_EQ(texts, (std::vector<std::string>{"", "a", "ab", "б", "🍄", "🍅", "～"}));
}

TEST(Utf8, TreatsMultibyteCharacterAsOneCharacter) {
    EXPECT_EQ(utf8::upper("Ёжик, straße, żółw"), "ЁЖИК, STRAßE, ŻÓŁW");
    EXPECT_EQ(utf8::lower("ЁЖИК ÀÉ"), "ёжик àé");
    EXPECT_EQ(utf8::substring("Привет", 1, 2), "ри");
    EXPECT_EQ(utf8::length("ёж🦔"), 3u);
    EXPECT_EQ(utf8::lower("A\xff\xe2\x82"
                          "B"),
              "a\uFFFD\uFFFD"
              "b");
}

TEST(Xml, ErrorsContainTheLineNumber) {
    std::string error;
    EXPECT_FALSE(xml::parse("<version v='3'>\n<file name='a'>\n</version>", &error));
    EXPECT_EQ(error.substr(0, 7), "line 3:") << error;
    const auto root = xml::parse("<?xml version='1.0'?><version v='3'><file name='a&amp;b' v='1.5'/> text </version>");
    ASSERT_TRUE(root && root->child("file"));
    EXPECT_EQ(root->child("file")->attribute("name"), "a&b");
    EXPECT_EQ(root->child("file")->number("v"), 1.5);
    EXPECT_EQ(root->text, "text");
}

TEST(Random, VisualEffectsDoNotChangeTheGamesRandomNumbers) {
    const auto game = [](int sights) {
        seedRandom(7);
        std::vector<int> drawn;
        for (int i = 0; i < 20; ++i) {
            for (int j = 0; j < sights; ++j) visualRandom().fraction();
            drawn.push_back(gameplayRandom().integerBelow(6));
        }
        return drawn;
    };
    EXPECT_EQ(game(0), game(5));
}

TEST(Digest, ReturnsCorrectMd5AndSha1Hashes) {
    EXPECT_EQ(md5("abc"), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(sha1("abc"), "a9993e364706816aba3e25717850c26c9cd0d89d");
}
