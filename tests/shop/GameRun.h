#pragma once

#include "Project.h"
#include "shop/ShopTest.h"

#include <csignal>
#include <fstream>
#include <sys/wait.h>

namespace hollyfen {

// One run of the game in its own process, which is killed at the end. The next run continues with the same data on the device and
// on the simulated servers.
struct GameRun : ShopTest {
    const std::string folder;

    explicit GameRun(std::string where) : folder(std::move(where)) {
        driver.options.storageFolder = folder + "/device";
        for (const rt::Value left = savedWorld(folder); const auto& [concern, state] : left.members())
            for (const auto& [name, value] : state.members()) world.serverData(concern).set(name, value);
    }
    void TestBody() override {}

    void killGame() {
        std::ofstream(folder + "/world.json") << rt::json::write(world.savedData()["state"]);
        std::fflush(stdout);
        testing::Test::HasFailure() ? _exit(1) : void(std::raise(SIGKILL));
    }
    static rt::Value savedWorld(const std::string& folder) {
        std::ifstream file(folder + "/world.json");
        return rt::json::parse(std::string(std::istreambuf_iterator<char>(file), {})).value_or(rt::Value());
    }
};

// A simulated device on which the game can run several times. If a check fails in one of the runs, the test fails.
class RestartableDevice {
public:
    RestartableDevice() { std::filesystem::create_directories(folder_); }
    ~RestartableDevice() { std::filesystem::remove_all(folder_); }

    void runGame(const std::function<void(GameRun&)>& course) const {
        std::fflush(stdout);
        const pid_t game = fork();
        if (game == 0) {
            GameRun& gameRun = *new GameRun(folder_);
            EXPECT_NO_THROW(course(gameRun));
            gameRun.killGame();
        }
        int status = 0;
        waitpid(game, &status, 0);
        EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL);
    }
    // Simulates a power failure: everything that the game has saved since the last call of rt::DataStores::syncToDisk() is lost.
    void losePower() const { std::filesystem::remove(folder_ + "/device/stores.db-wal"); }

private:
    const std::string folder_ = scratchPath("lives");
};

} // namespace hollyfen
