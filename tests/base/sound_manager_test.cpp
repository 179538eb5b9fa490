#include "base/sound/SoundManager.h"

#include "base/SharedManager.h"
#include "runtime/SteppedApp.h"
#include "runtime/sound/Sound.h"
#include "runtime/store/DataStores.h"

#include <algorithm>
#include <fstream>

using namespace hollyfen;

namespace {

using SoundNames = std::vector<std::string>;

// Creates the sound files that the tests use. Each file contains 30 seconds of silence.
class Sounds : public SteppedApp {
protected:
    Sounds() : folder_(rt::app().options().storageFolder + "/sound") {
        std::filesystem::create_directories(folder_);
        constexpr std::uint32_t rate = 8000, length = 30 * rate;
        const auto number = [](std::uint32_t value, int bytes) {
            return std::string(reinterpret_cast<const char*>(&value), std::size_t(bytes));
        };
        const std::string wave = "RIFF" + number(36 + length, 4) + "WAVEfmt " + number(16, 4) + number(1, 2) + number(1, 2) +
                                 number(rate, 4) + number(rate, 4) + number(1, 2) + number(8, 2) + "data" + number(length, 4) +
                                 std::string(length, '\x80');
        for (const char* file : {"map", "theme_levels_1_1", "click", "change", "sound_boilerBrews"})
            std::ofstream(folder_ + "/" + file + ".wav", std::ios::binary) << wave;
        rt::sound().setFolder(folder_);
        SoundManager::loadPreferences();
    }
    static SoundNames takePlayedSounds() { return rt::sound().takePlayedSounds(); }

private:
    const std::string folder_;
};

} // namespace

TEST_F(Sounds, SwitchedOffSoundsStayOffAfterRestart) {
    EXPECT_TRUE(SoundManager::isSoundEnabled() && SoundManager::isMusicEnabled()) << "sounds and music must be on by default";
    SoundManager::turnSoundOnOff();
    SoundManager::playSound(MSound::CLICK);
    SoundManager::addPostSound(MSound::CLICK);
    SoundManager::playPostSounds();
    SoundManager::playAmbientSound(MSound::CAULDRON_BREWS);
    EXPECT_EQ(takePlayedSounds(), SoundNames{});
    rt::closeDataStores(); // drops all settings that are not saved yet, as if the game was killed
    EXPECT_EQ(SharedManager::getSetting(SharedManager::KEY_COOKIES, "sound").text(), "no");
    SoundManager::loadPreferences();
    EXPECT_TRUE(!SoundManager::isSoundEnabled() && SoundManager::isMusicEnabled());
    SoundManager::turnSoundOnOff();
    EXPECT_EQ(takePlayedSounds(), SoundNames{}) << "sounds that were requested while the sound was off must not be played later";
}

TEST_F(Sounds, EachQueuedSoundPlaysOnce) {
    for (int i = 0; i < 3; ++i) SoundManager::addPostSound(MSound::SWAP);
    SoundManager::addPostSound(MSound::CLICK);
    SoundManager::playPostSounds();
    SoundManager::playPostSounds();
    SoundNames all = takePlayedSounds();
    std::sort(all.begin(), all.end());
    EXPECT_EQ(all, (SoundNames{"change", "click"}));
}

TEST_F(Sounds, SameSoundPlaysOncePerGameStep) {
    for (int moment = 0; moment < 2; ++moment) {
        SoundManager::playSound(MSound::CLICK);
        SoundManager::playSound(MSound::CLICK);
        EXPECT_EQ(takePlayedSounds(), SoundNames{"click"});
        runSteps(1);
    }
}

TEST_F(Sounds, NewMusicReplacesCurrentMusic) {
    SoundManager::playMusic(MSound::MUSIC_LOBBY);
    SoundManager::playMusic(MSound::MUSIC_LOBBY);
    SoundManager::playMusic(MSound::MUSIC_GAMEPLAY);
    SoundManager::playMusic(MSound::MUSIC_LOBBY);
    EXPECT_EQ(takePlayedSounds(), (SoundNames{"map", "theme_levels_1_1", "map"}));
    SoundManager::playMusic(MSound::ZOOM_IN); // there is no file for this sound
    EXPECT_EQ(rt::sound().musicName(), "");
    SoundManager::playMusic(MSound::MUSIC_LOBBY);
    EXPECT_EQ(rt::sound().musicName(), "map");
}

TEST_F(Sounds, MusicRestartsWhenGameReturnsFromBackground) {
    SoundManager::turnMusicOnOff();
    SoundManager::playMusic(MSound::MUSIC_LOBBY);
    SoundManager::setPaused(false);
    EXPECT_EQ(rt::sound().musicName(), "");
    SoundManager::turnMusicOnOff();
    EXPECT_EQ(rt::sound().musicName(), "map");
    SoundManager::setPaused(true);
    EXPECT_EQ(rt::sound().musicName(), "");
    SoundManager::setPaused(false);
    EXPECT_EQ(rt::sound().musicName(), "map");
    SoundManager::stopSound(MSound::MUSIC_GAMEPLAY);
    EXPECT_EQ(rt::sound().musicName(), "map");
    SoundManager::stopSound(MSound::MUSIC_LOBBY);
    EXPECT_EQ(rt::sound().musicName(), "");
}

TEST_F(Sounds, AmbientSoundPlaysUntilStopped) {
    SoundManager::playAmbientSound(MSound::CAULDRON_BREWS);
    SoundManager::playAmbientSound(MSound::CAULDRON_BREWS);
    SoundManager::playAmbientSound("no such sound");
    EXPECT_EQ(takePlayedSounds(), SoundNames{"sound_boilerBrews"});
    SoundManager::stopAmbientSound(MSound::CAULDRON_BREWS);
    SoundManager::playAmbientSound(MSound::CAULDRON_BREWS);
    SoundManager::stopAllAmbientSounds();
    SoundManager::playAmbientSound(MSound::CAULDRON_BREWS);
    EXPECT_EQ(takePlayedSounds().size(), 2u);
}

TEST_F(Sounds, LevelMusicIsOneOfTwoTracks) {
    std::set<std::string> tracks;
    for (int i = 0; i < 100; ++i) tracks.insert(MSound::getGamePlayTrackName());
    EXPECT_EQ(tracks, (std::set<std::string>{MSound::MUSIC_GAMEPLAY, MSound::MUSIC_GAMEPLAY_ALT}));
}
