#include "base/ArrayHelper.h"
#include "base/Delegate.h"
#include "base/HashHelper.h"

#include <gtest/gtest.h>

using namespace hollyfen;

TEST(Collections, DictionaryKeepsEntriesInInsertionOrder) {
    Hash<std::string, int> hash;
    EXPECT_EQ(hash.length(), 0);
    hash["a"] = 1;
    hash["b"] = 2;
    hash["c"] = 3;
    hash["b"] = 4;
    hash.remove("a");
    EXPECT_EQ(hash.length(), 2);
    EXPECT_EQ(hash.getKeys(), (std::vector<std::string>{"b", "c"}));
    EXPECT_EQ(hash.getValues(), (std::vector<int>{4, 3}));
}

TEST(Collections, LastChunkContainsRemainingEntries) {
    for (const auto& [count, sizes] :
         std::vector<std::pair<int, std::vector<int>>>{{61, {30, 30, 1}}, {60, {30, 30, 0}}, {0, {0}}}) {
        Hash<int, int> hash;
        for (int i = 0; i < count; ++i) hash[i] = i;
        std::vector<int> found;
        for (const auto& chunk : HashHelper::cutIntoChunks(hash, 30)) found.push_back(chunk.length());
        EXPECT_EQ(found, sizes) << count << " entries must be split into these chunks";
    }
}

TEST(Callbacks, BoundArgumentsComeAfterTheCallersArguments) {
    std::string heard;
    const auto handler = [&heard](const std::string& answer, int number, const std::string& text) {
        heard = answer + std::to_string(number) + text;
    };
    auto bound = Delegate::create(handler, 5, std::string("x"));
    bound("yes ");
    EXPECT_EQ(heard, "yes 5x");
    EXPECT_EQ(ArrayHelper::vectorToArray(std::vector<int>{1, 2}), rt::Value::list({1, 2}));
}
