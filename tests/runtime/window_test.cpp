#include "Project.h"
#include "VirtualScreen.h"
#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "runtime/app/App.h"
#include "runtime/data/Log.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Stage.h"
#include "runtime/gpu/Renderer.h"
#include "runtime/net/Http.h"
#include "world/LoopbackServer.h"

#include <GLES3/gl3.h>
#include <SDL2/SDL.h>
#include <chrono>
#include <dlfcn.h>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <thread>
#include <unistd.h>

using namespace rt;

// These functions belong to Xlib. They are declared here, because Xlib's header defines common words as macros.
struct _XDisplay;
extern "C" {
_XDisplay* XOpenDisplay(const char* name);
int XMapWindow(_XDisplay* server, unsigned long window);
int XCloseDisplay(_XDisplay* server);
}

static constexpr const char* softwareRenderingVariable = "LIBGL_ALWAYS_SOFTWARE";
static bool simulatesOldGraphicsCard = false;

// Replaces OpenGL's glGetIntegerv(). If `simulatesOldGraphicsCard` is true, the game is told that the graphics card only supports
// small textures.
void glGetIntegerv(GLenum what, GLint* value) {
    static const auto ask = reinterpret_cast<decltype(&glGetIntegerv)>(dlsym(RTLD_NEXT, "glGetIntegerv"));
    ask(what, value);
    // When the game has requested software rendering, stop simulating an old graphics card.
    if (const char* const asked = std::getenv(softwareRenderingVariable); asked && *asked == '1')
        simulatesOldGraphicsCard = false;
    if (simulatesOldGraphicsCard && what == GL_MAX_TEXTURE_SIZE) *value = 2048;
}

// How long each buffer swap blocks the game.
static std::chrono::duration<double> swapDelay{0};
void SDL_GL_SwapWindow(SDL_Window* window) {
    static const auto swap = reinterpret_cast<decltype(&SDL_GL_SwapWindow)>(dlsym(RTLD_NEXT, "SDL_GL_SwapWindow"));
    swap(window);
    std::this_thread::sleep_for(swapDelay);
}

namespace {

// Opens the real game window with SDL's off-screen driver. The tests push system events into SDL's event queue.
struct WindowTest : testing::Test {
    const std::string folder = scratchPath("window");
    std::string eventLog;
    App::Options options;

    WindowTest() {
        setenv("SDL_VIDEODRIVER", "offscreen", 0);
        options.storageFolder = folder;
        options.width = 300;
        options.height = 400;
        EXPECT_TRUE(app().start(options));
        app().step();
    }
    ~WindowTest() override {
        shutDown();
        std::filesystem::remove_all(folder);
    }

    static SDL_Event createEvent(Uint32 type) {
        SDL_Event event;
        SDL_zero(event); // SDL_Event is a union, so `SDL_Event event{}` would initialise only its first member
        event.type = type;
        return event;
    }
    static void pushEvent(SDL_Event event) { SDL_PushEvent(&event); }
    static void pushKeyEvent(SDL_Keycode code) {
        SDL_Event event = createEvent(SDL_KEYDOWN);
        event.key.keysym.sym = code;
        pushEvent(event);
    }
    static void pushWindowEvent(SDL_WindowEventID what) {
        SDL_Event event = createEvent(SDL_WINDOWEVENT);
        event.window.event = Uint8(what);
        pushEvent(event);
    }
    static void pushMouseEvent(Uint32 type, int x, int y) {
        SDL_Event event = createEvent(type);
        if (type == SDL_MOUSEMOTION) {
            event.motion.x = x;
            event.motion.y = y;
        } else {
            event.button.button = SDL_BUTTON_LEFT;
            event.button.x = x;
            event.button.y = y;
        }
        pushEvent(event);
    }
    static void pushFingerEvent(Uint32 type, SDL_FingerID id, float x, float y) {
        SDL_Event event = createEvent(type);
        event.tfinger.fingerId = id;
        event.tfinger.x = x;
        event.tfinger.y = y;
        pushEvent(event);
    }
    void logTouches() {
        stage().on(DisplayObject::TOUCH, permanentCallbackOwner(), [this](Event& event) {
            const Touch& touch = static_cast<TouchEvent&>(event).touch;
            constexpr const char* names[] = {"hover", "began", "moved", "ended"};
            eventLog += fmt::format("{}{}:{:.0f},{:.0f}{} ", names[int(touch.phase)], touch.id, touch.globalPosition.x,
                                    touch.globalPosition.y, touch.cancelled ? "!" : "");
        });
    }
};

} // namespace

TEST_F(WindowTest, InitialWindowFitsTheDisplay) {
    SDL_Rect display{};
    SDL_GetDisplayBounds(0, &display);
    shutDown();
    options.width = display.h;
    options.height = 2 * display.h;
    ASSERT_TRUE(app().start(options));
    EXPECT_LT(stage().pixelHeight(), display.h - 30) << "there must be room for the title bar on the display";
    EXPECT_NEAR(stage().pixelHeight(), 2 * stage().pixelWidth(), 2);
}

TEST_F(WindowTest, WindowFollowsDesktopScaling) {
    const VirtualScreen screen;
    if (!screen) GTEST_SKIP() << "Xvfb is not installed";
    shutDown();
    const std::string settings = folder + ".settings";
    setenv("XENVIRONMENT", settings.c_str(), 1);
    for (const auto& [density, width] : {std::pair{"", 300}, {"Xft.dpi: 96", 300}, {"Xft.dpi: 192", 600}, {"Xft.dpi: 50", 300}}) {
        std::ofstream(settings) << density << '\n';
        // Do not use the environment variable SDL_VIDEODRIVER, because SDL may have cached its value.
        SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11", SDL_HINT_OVERRIDE);
        ASSERT_TRUE(app().start(options));
        EXPECT_EQ(stage().pixelWidth(), width) << density;
        shutDown();
    }
    std::filesystem::remove(settings);
}

TEST_F(WindowTest, StartFailsWithoutDisplay) {
    shutDown();
    unsetenv("SDL_VIDEODRIVER");
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen"); // SDL chooses this driver by itself if there is no display
    EXPECT_FALSE(app().start(options));
    EXPECT_FALSE(app().hasSentArgumentsToRunningGame());
}

TEST_F(WindowTest, GameExitsWhenDisplayServerIsLost) {
    if (!VirtualScreen()) GTEST_SKIP() << "Xvfb is not installed";
    shutDown();
    // The child process needs its own folder, because this process still uses `folder`.
    options.storageFolder = folder + "/another";
    const auto outliveTheServer = [this] {
        SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11", SDL_HINT_OVERRIDE);
        {
            const VirtualScreen screen;
            if (!app().start(options)) _exit(2);
        }
        std::atexit([] { _exit(3); }); // this handler must never run, because the process must end without any cleanup
        for (;;) app().stepAndDraw();
    };
    EXPECT_EXIT(outliveTheServer(), testing::ExitedWithCode(1), "");
}

TEST_F(WindowTest, ErrorFromDisplayServerIsLoggedOnce) {
    const VirtualScreen screen;
    if (!screen) GTEST_SKIP() << "Xvfb is not installed";
    shutDown();
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11", SDL_HINT_OVERRIDE);
    ASSERT_TRUE(app().start(options));
    log::setSink([this](log::LogLevel, const std::string& line) { eventLog += line; });
    for (int i = 0; i < 3; ++i) {
        _XDisplay* const server = XOpenDisplay(nullptr);
        XMapWindow(server, 0xdead);
        XCloseDisplay(server);
        app().step();
    }
    log::setSink({});
    EXPECT_EQ(eventLog, "The display server refused X_MapWindow (8.0): BadWindow (invalid Window parameter)");
    shutDown();
}

TEST_F(WindowTest, FallsBackToSoftwareRendering) {
    shutDown();
    // First, the display supports OpenGL, but the graphics card is too old. Then, the display does not support OpenGL at all.
    for (const bool hasOpenGl : {true, false}) {
        const VirtualScreen screen(hasOpenGl);
        if (!screen) GTEST_SKIP() << "Xvfb is not installed";
        simulatesOldGraphicsCard = hasOpenGl;
        hasOpenGl ? setenv(softwareRenderingVariable, "0", 1) : unsetenv(softwareRenderingVariable);
        SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11", SDL_HINT_OVERRIDE);
        ASSERT_TRUE(app().start(options));
        EXPECT_FALSE(simulatesOldGraphicsCard);
        const char* const inherited = std::getenv(softwareRenderingVariable);
        EXPECT_STREQ(inherited, hasOpenGl ? "0" : nullptr) << "a browser that the game opens must not inherit the setting";
        stage().setBackgroundColor(0x804020);
        app().recreateGraphicsContext();
        app().stepAndDraw();
        EXPECT_EQ(renderer().readPixels().pixels()[0], 0xff804020);
        shutDown();
    }
}

// Some drivers make every window multisampled. OpenGL cannot copy a frame to such a window, so the game must draw the frame as a
// textured rectangle.
TEST_F(WindowTest, MultisampledWindowShowsPictureWithUnchangedColors) {
    Random chance(1);
    Bitmap motley(options.width, options.height);
    for (int i = 0; i < options.width * options.height; ++i) motley.pixels()[i] = 0xff000000 | chance.integerBelow(1 << 24);
    for (const int samples : {0, 4}) {
        shutDown();
        SDL_InitSubSystem(SDL_INIT_VIDEO);
        SDL_GL_SetAttribute(SDL_GL_MULTISAMPLEBUFFERS, samples > 0);
        SDL_GL_SetAttribute(SDL_GL_MULTISAMPLESAMPLES, samples);
        ASSERT_TRUE(app().start(options));
        stage().content().add(make<Picture>(Texture::fromBitmap(motley)));
        app().stepAndDraw();

        glBindFramebuffer(GL_FRAMEBUFFER, 0);
        GLint found = -1;
        glGetIntegerv(GL_SAMPLES, &found);
        ASSERT_EQ(found, samples);
        std::vector<std::uint32_t> row(std::size_t(options.width));
        int wrong = 0;
        for (int y = 0; y < options.height; ++y) {
            glReadPixels(0, options.height - 1 - y, options.width, 1, GL_RGBA, GL_UNSIGNED_BYTE, row.data());
            for (int x = 0; x < options.width; ++x) {
                const std::uint32_t pixel = row[std::size_t(x)]; // red is in the lowest byte
                const std::uint32_t seen = (pixel & 0xff00ff00) | (pixel & 0xff) << 16 | (pixel >> 16 & 0xff);
                wrong += seen != motley.pixels()[y * options.width + x];
            }
        }
        EXPECT_EQ(wrong, 0) << "samples per pixel: " << samples;

        // Make the stage smaller than the window. This happens for a moment when the player enlarges the window.
        stage().resize(30, 40);
        app().stepAndDraw();
        glBindFramebuffer(GL_FRAMEBUFFER, 0);
        glReadPixels(options.width - 1, 0, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, row.data());
        EXPECT_EQ(row[0] & 0xff00ff00, motley.pixels()[39 * options.width + 29] & 0xff00ff00) << "samples per pixel: " << samples;
    }
}

TEST_F(WindowTest, MouseSendsOneMoveEventPerGameStep) {
    logTouches();
    pushMouseEvent(SDL_MOUSEMOTION, 10, 10);
    pushMouseEvent(SDL_MOUSEBUTTONDOWN, 10, 10);
    for (int i = 0; i < 5; ++i) pushMouseEvent(SDL_MOUSEMOTION, 20 + i, 10);
    app().step();
    pushMouseEvent(SDL_MOUSEMOTION, 50, 10);
    pushMouseEvent(SDL_MOUSEBUTTONUP, 60, 10);
    app().step();
    EXPECT_EQ(eventLog, "hover0:10,10 began0:10,10 moved0:24,10 moved0:50,10 ended0:60,10 ");
}

TEST_F(WindowTest, LosingFocusCancelsMousePress) {
    logTouches();
    pushMouseEvent(SDL_MOUSEBUTTONDOWN, 10, 10);
    pushWindowEvent(SDL_WINDOWEVENT_FOCUS_LOST);
    pushMouseEvent(SDL_MOUSEMOTION, 20, 10); // meanwhile, the player has released the mouse button over another window
    app().step();
    EXPECT_EQ(eventLog, "began0:10,10 ended0:10,10! hover0:20,10 ");
    EXPECT_FALSE(app().hasFocus());
    pushWindowEvent(SDL_WINDOWEVENT_FOCUS_GAINED);
    app().step();
    EXPECT_TRUE(app().hasFocus());
    pushWindowEvent(SDL_WINDOWEVENT_FOCUS_LOST);
    // A click must restore the focus immediately, before the system sends its focus event.
    pushMouseEvent(SDL_MOUSEBUTTONDOWN, 20, 10);
    app().step();
    EXPECT_TRUE(app().hasFocus());
}

TEST_F(WindowTest, EachMouseWheelEventActsAsPinch) {
    stage().on(PinchEvent::PINCH, permanentCallbackOwner(), [this](Event& event) {
        const auto& pinch = static_cast<PinchEvent&>(event);
        eventLog += pinch.ended ? "ended " : fmt::format("{:.2f} ", pinch.scaleFactor);
    });
    for (const int notches : {2, -1}) {
        SDL_Event wheel = createEvent(SDL_MOUSEWHEEL);
        // Set both members, because newer versions of SDL compute one from the other.
        wheel.wheel.preciseY = float(wheel.wheel.y = notches);
        pushEvent(wheel);
    }
    app().step();
    EXPECT_EQ(eventLog, "1.21 ended 0.91 ended ");
}

TEST_F(WindowTest, EachFingerGetsLowestFreeId) {
    logTouches();
    pushFingerEvent(SDL_FINGERDOWN, 7001, 0.1f, 0.1f);
    pushFingerEvent(SDL_FINGERDOWN, 7002, 0.5f, 0.5f);
    pushFingerEvent(SDL_FINGERUP, 7001, 0.1f, 0.1f);
    pushFingerEvent(SDL_FINGERDOWN, 7003, 0.2f, 0.2f);
    app().step();
    EXPECT_EQ(eventLog, "began1:30,40 began2:150,200 ended1:30,40 began1:60,80 ");
    eventLog.clear();
    pushWindowEvent(SDL_WINDOWEVENT_MINIMIZED); // minimising the window cancels all touches
    app().step();
    EXPECT_EQ(eventLog, "ended2:150,200! ended1:60,80! ");
}

TEST_F(WindowTest, AnimationsDoNotJumpAfterMinimising) {
    double place = 0;
    rt::clock().tween(permanentCallbackOwner(), 1).to(place, 60);
    pushWindowEvent(SDL_WINDOWEVENT_MINIMIZED);
    app().step();
    pushWindowEvent(SDL_WINDOWEVENT_RESTORED);
    app().step(ticks(30)); // the first game step after the window was minimised for 30 seconds
    EXPECT_EQ(place, 0);
    app().step();
    EXPECT_DOUBLE_EQ(place, 1);
}

// While the window is hidden, for example on another workspace, each buffer swap may block for a second.
TEST_F(WindowTest, GameTimeAndRequestsContinueWhileWindowIsHidden) {
    const LoopbackServer server([](const std::string&) { return LoopbackServer::createResponse("200 OK", ""); });
    int answers = 0;
    const std::function<void()> ask = [&] {
        http().get(server.url("/"), permanentCallbackOwner(), [&](const HttpResult&) {
            ++answers;
            ask();
        });
    };
    ask();
    stage().on(DisplayObject::FRAME, permanentCallbackOwner(), [] { stage().setBackgroundColor(stage().backgroundColor() + 1); });
    timers().afterMilliseconds(2000, permanentCallbackOwner(), [] { app().exit(); });
    swapDelay = std::chrono::seconds(1);
    const auto begin = std::chrono::steady_clock::now();
    EXPECT_EQ(app().run(), 0);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(6));
    EXPECT_GT(answers, 10);
    swapDelay = {};
}

TEST_F(WindowTest, MinimisedWindowStaysInactiveAfterSleep) {
    pushWindowEvent(SDL_WINDOWEVENT_MINIMIZED);
    app().step(ticks(3600));
    EXPECT_FALSE(app().isInForeground());
}

TEST_F(WindowTest, GameIsNotifiedWhenWindowIsMinimisedOrClosed) {
    app().on(App::KEY, permanentCallbackOwner(), [this](Event& event) { eventLog += static_cast<KeyEvent&>(event).name + " "; });
    for (const char* type : {App::DEACTIVATE, App::ACTIVATE, App::EXITING})
        app().on(type, permanentCallbackOwner(), [this, type] { eventLog += std::string(type) + " "; });
    app().step();
    eventLog.clear();
    for (const SDL_Keycode code : {SDLK_ESCAPE, SDLK_BACKSPACE, SDLK_F1, SDLK_a}) pushKeyEvent(code);
    pushWindowEvent(SDL_WINDOWEVENT_FOCUS_LOST); // must not deactivate the game
    pushWindowEvent(SDL_WINDOWEVENT_MINIMIZED);
    pushWindowEvent(SDL_WINDOWEVENT_RESTORED);
    pushEvent(createEvent(SDL_QUIT));
    app().step();
    EXPECT_EQ(eventLog, "back back menu deactivate activate deactivate exiting ");
    EXPECT_EQ(app().run(), 0);
}
