#pragma once

#include "app/App.h"
#include "data/Log.h"

#include <gtest/gtest.h>

// The runtime without a picture, stepped by hand.
class SteppedApp : public testing::Test {
protected:
    SteppedApp() {
        rt::App::Options options;
        options.mode = rt::Renderer::Mode::None;
        options.stepped = true;
        options.seed = 1;
        rt::app().start(options);
    }
    ~SteppedApp() override { rt::shutDown(); }

    static void steps(int count) {
        for (int i = 0; i < count; ++i) rt::app().step();
    }
};
