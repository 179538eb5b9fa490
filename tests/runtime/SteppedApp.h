#pragma once

#include "Project.h"
#include "runtime/app/App.h"
#include "runtime/data/Log.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <unistd.h>

// Starts the runtime without graphics. Game time advances only when the test calls runSteps() or a function of rt::app().
class SteppedApp : public testing::Test {
protected:
    SteppedApp() {
        rt::App::Options options;
        options.renderMode = rt::Renderer::RenderMode::None;
        options.wallClockFollowsGameTime = true;
        options.seed = 1;
        options.storageFolder = storage_;
        rt::app().start(options);
    }
    ~SteppedApp() override {
        rt::shutDown();
        std::filesystem::remove_all(storage_);
    }

    static void runSteps(int count) {
        for (int i = 0; i < count; ++i) rt::app().step();
    }

private:
    const std::string storage_ = scratchPath("stepped");
};
