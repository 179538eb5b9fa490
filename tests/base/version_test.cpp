#include "base/VersionGame.h"

#include "runtime/device/Scripted.h"

#include <gtest/gtest.h>

using hollyfen::VersionGame;

TEST(Version, EachPartOfVersionNumberGetsThreeDigits) {
    EXPECT_EQ(VersionGame::toNumericVersion("1.3.60"), "100300600");
    EXPECT_EQ(VersionGame::toNumericVersion("10.20.300"), "100200300");
    EXPECT_EQ(VersionGame::toNumericVersion("7"), "700");
    EXPECT_EQ(VersionGame::doAntiCache("http://a/b"), "http://a/b?" + VersionGame::getVersion());
    EXPECT_EQ(VersionGame::doAntiCache("http://a/b?c=1"), "http://a/b?c=1&" + VersionGame::getVersion());
}

TEST(Version, PlatformIsDetectedFromModelName) {
    rt::scripted::FakeDevice device;
    for (const auto& [model, platform] :
         {std::pair{"Some ANDROID phone", "android"}, {"Windows box", "win"}, {"iOS thing", "ios"}, {"", "android"}}) {
        device.info->modelName = model;
        EXPECT_EQ(VersionGame::getPlatform(), platform) << model;
    }
}
