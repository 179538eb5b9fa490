#include "base/SharedManager.h"

#include "base/BodyEvent.h"
#include "runtime/FullDisk.h"
#include "runtime/SteppedApp.h"
#include "runtime/data/Json.h"
#include "runtime/device/Scripted.h"
#include "runtime/store/DataStores.h"
#include "runtime/store/Files.h"
#include "server/Connection.h"

using namespace hollyfen;

namespace {

class Settings : public SteppedApp {
protected:
    Settings() { SharedManager::init(); }
    static void storeProgress() { Connection::GLOBAL_DISPATCHER().dispatch(BodyEvent(BodyEvent::SAVE_PROGRESS)); }
    static rt::Value reloadStore(const std::string& store) {
        rt::closeDataStores();
        return rt::dataStores().open(store);
    }
};

} // namespace

TEST_F(Settings, DefaultIsStoredForAMissingSetting) {
    const auto get = [](const char* key, rt::Value byDefault) {
        return SharedManager::getOrSetSettingByDefaultVal("s", key, std::move(byDefault));
    };
    SharedManager::setSetting("s", "off", false);
    SharedManager::setSetting("s", "nothing", nullptr);
    EXPECT_EQ(get("off", true), rt::Value(false));
    EXPECT_TRUE(get("nothing", 1).isNull());
    EXPECT_EQ(get("new", false), rt::Value(false));
    EXPECT_TRUE(SharedManager::hasData("s", "new"));
    EXPECT_TRUE(get("never", nullptr).isNull());
    EXPECT_FALSE(SharedManager::hasData("s", "never"));
    EXPECT_TRUE(SharedManager::getSetting("s", "never").isAbsent());
}

TEST_F(Settings, SavingProgressAlsoWritesSettings) {
    SharedManager::setSetting("a/../../b", "level", 7);
    rt::Value friends = rt::Value::list({1});
    SharedManager::setSetting("s", "friends", friends);
    friends.push(2);
    EXPECT_FALSE(reloadStore("a/../../b").has("level"));

    SharedManager::setSetting("a/../../b", "level", 7);
    SharedManager::setSetting("s", "friends", friends);
    friends.push(3); // this also changes the list in the store
    storeProgress();
    EXPECT_EQ(reloadStore("a/../../b")["level"], rt::Value(7));
    EXPECT_EQ(reloadStore("s")["friends"].size(), 3u);
}

TEST_F(Settings, OnlyOneFullDiskAlertIsOpenAtATime) {
    const rt::scripted::FakeDevice device;
    storeProgress();
    {
        const FullDisk disk;
        SharedManager::setSetting("s", "level", std::string(100'000, '7'));
        for (int i = 0; i < 3; ++i) storeProgress();
        device.systemServices->pressAlertButton(0); // the player closes the alert without having freed any disk space
        runSteps(2);
        for (int i = 0; i < 3; ++i) storeProgress();
    }
    ASSERT_EQ(device.systemServices->alerts.size(), 1u);
    EXPECT_EQ(device.systemServices->alerts[0].title, "Not enough disk space!");
    device.systemServices->pressAlertButton(0);
    runSteps(2);
    EXPECT_TRUE(reloadStore("s").has("level"));
}

TEST_F(Settings, ClearAllDeletesOnlySettingsLoadedInThisRun) {
    rt::dataStores().open("other").set("kept", 1);
    rt::dataStores().flush();
    rt::closeDataStores();
    SharedManager::setSetting("s", "a", 1);
    SharedManager::clear("ALL");
    storeProgress();
    EXPECT_FALSE(SharedManager::hasData("s", "a"));
    EXPECT_TRUE(reloadStore("other").has("kept"));
}

TEST_F(Settings, LoginTokensAreStoredOnlyInProtectedFiles) {
    SharedManager::setSetting("_vkmconnect", "access_token", "very-secret");
    SharedManager::setSetting("_vkmconnect", "expires", 86400);
    SharedManager::setSetting("s", "a", 1);
    storeProgress();
    EXPECT_EQ(rt::json::parse(rt::secrets().get("_vkmconnect")).value()["access_token"].text(), "very-secret");
    for (const auto& file : std::filesystem::recursive_directory_iterator(rt::storage().rootFolder())) {
        const std::string name = file.path().filename();
        if (!file.is_regular_file() || rt::storage().read(name)->find("very-secret") == std::string::npos) continue;
        EXPECT_EQ(file.status().permissions() & std::filesystem::perms(077), std::filesystem::perms::none)
            << name << " contains the login token, so other users must not be able to read it";
        EXPECT_FALSE(name.ends_with(".db") || name.ends_with(".txt")) << name << " must not contain the login token";
    }
    SharedManager::clear("_vkmconnect");
    EXPECT_EQ(rt::secrets().get("_vkmconnect"), "");
    EXPECT_FALSE(SharedManager::hasData("_vkmconnect", "access_token"));
}
