#include "runtime/sound/Sound.h"

#include "runtime/SteppedApp.h"
#include "runtime/store/Files.h"

#include <SDL2/SDL.h>
#include <SDL2/SDL_mixer.h>
#include <csignal>
#include <fstream>
#include <future>
#include <sys/stat.h>

using namespace rt;
using namespace std::chrono_literals;

namespace {

// Creates the sound file "tone", a loud tone of one second.
struct SoundTest : SteppedApp {
    SoundTest() {
        const auto number = [](std::uint32_t value, int bytes) {
            return std::string(reinterpret_cast<const char*>(&value), std::size_t(bytes));
        };
        constexpr std::uint32_t rate = 8000;
        storage().write("sound/tone.wav", "RIFF" + number(36 + rate, 4) + "WAVEfmt " + number(16, 4) + number(1, 2) +
                                              number(1, 2) + number(rate, 4) + number(rate, 4) + number(1, 2) + number(8, 2) +
                                              "data" + number(rate, 4) + std::string(rate, '\xf0'));
        sound().setFolder(storage().rootFolder() + "/sound");
    }

    // Makes SDL write all sound into a pipe. The test then takes the role of a sound server by opening, reading and closing the
    // pipe.
    void useSimulatedSoundServer() {
        setenv("SDL_AUDIODRIVER", "disk", 1);
        setenv("SDL_DISKAUDIOFILE", pipePath.c_str(), 1);
        std::signal(SIGPIPE, SIG_IGN);
        SDL_InitSubSystem(SDL_INIT_EVENTS); // needed because these tests do not open a game window, which would do this
        createNewPipe();
    }
    void createNewPipe() const {
        mkfifo((pipePath + "2").c_str(), 0600);
        std::filesystem::rename(pipePath + "2", pipePath);
    }
    bool receivesSound(std::ifstream& server) const {
        auto heard = std::async(std::launch::async, [&] {
            server.open(pipePath);
            while (server.get() == 0) {
            }
            return server.good();
        });
        while (heard.wait_for(10ms) != std::future_status::ready) SDL_PumpEvents();
        return heard.get();
    }

    const std::string pipePath = storage().rootFolder() + "/pipe";
};

} // namespace

TEST_F(SoundTest, StoppingOneSoundKeepsOthersPlaying) {
    std::vector<Sound::SoundId> channels;
    for (int i = 0; i < 20; ++i) channels.push_back(sound().play("tone", 1, 0));
    sound().playMusic("tone");
    EXPECT_EQ(sound().play("missing"), 0u);
    sound().stop(channels.front());
    EXPECT_FALSE(sound().playing(channels.front()));
    EXPECT_TRUE(sound().playing(channels.back()));
    const Sound::SoundId again = sound().play("tone", 1, 0); // reuses the slot of the stopped sound
    sound().stop(channels.front());
    EXPECT_TRUE(sound().playing(again));
    EXPECT_EQ(sound().musicName(), "tone");
    EXPECT_EQ(sound().takePlayedSounds().size(), 22u);
    EXPECT_TRUE(sound().takePlayedSounds().empty());
}

TEST_F(SoundTest, MusicContinuesDespiteSoundServerRestart) {
    useSimulatedSoundServer();
    sound().playMusic("tone");
    std::ifstream server;
    EXPECT_TRUE(receivesSound(server));
    createNewPipe();
    server.close();
    EXPECT_TRUE(receivesSound(server));
    // Stop the music, because the sound server closes at the end of this test. If music were still playing, the game would wait
    // for a new sound server for ever.
    sound().stopMusic();
}

// If a sound stopped abruptly, the player would hear a click.
TEST_F(SoundTest, StoppedSoundsFadeOut) {
    useSimulatedSoundServer();
    std::ifstream server;
    // Calls `stop` while a sound is playing. Returns the largest difference between two successive samples, as a fraction of the
    // sound's level.
    const auto largestFall = [&](const std::function<void()>& stop) {
        double level = 0, fall = 0;
        for (std::int16_t now = 0, last = 0; level == 0 || last != 0; last = now) {
            if (!server.read(reinterpret_cast<char*>(&now), sizeof now)) return 1.0;
            if (level == 0 && now != 0 && now == last) {
                level = now;
                stop();
            }
            fall = std::max(fall, double(last - now));
        }
        return fall / level;
    };
    // If largestFall() returns at least this value, the sound has stopped abruptly. The value is high, because on a busy machine
    // a sound may fade out in a few large steps.
    constexpr double tornOff = 0.9;
    sound().playMusic("tone");
    server.open(pipePath, std::ios::binary);
    EXPECT_LT(largestFall([] { sound().stopMusic(); }), tornOff);
    const Sound::SoundId loop = sound().play("tone", 1, 0);
    const auto replace = [&] {
        sound().stop(loop);
        std::this_thread::sleep_for(5ms); // so that the sound thread handles the two changes one after the other
        sound().play("tone", 0);
    };
    EXPECT_LT(largestFall(replace), tornOff);
    sound().playMusic("tone");
    EXPECT_LT(largestFall([] { sound().pause(); }), tornOff);
}

// If the sound device called the game after the shutdown, the game would write into freed memory. The sanitizers would report
// this.
TEST_F(SoundTest, NoDeviceCallbackRunsAfterShutdown) {
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    sound().playMusic("tone");
    while (!Mix_PlayingMusic()) std::this_thread::sleep_for(1ms);
    shutDown();
    ASSERT_EQ(Mix_OpenAudio(44100, AUDIO_S16SYS, 2, 1024), 0);
    std::this_thread::sleep_for(100ms);
    Mix_CloseAudio();
}

TEST_F(SoundTest, ShutdownWorksWhileSoundServerHangs) {
    useSimulatedSoundServer();
    sound().playMusic("tone");
    // Wait until the sound thread is about to open the sound device.
    while (!SDL_WasInit(SDL_INIT_AUDIO)) std::this_thread::sleep_for(1ms);
    shutDown();
    const std::fstream server(pipePath);
    while (!tryToEndSound()) {
    }
}
