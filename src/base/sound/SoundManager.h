#pragma once

#include "base/sound/MSound.h"

namespace hollyfen {

// Plays sound effects, ambient sounds and one piece of music at a time. Everything is off until `loadPreferences` is called.
class SoundManager {
public:
    static constexpr double SOUND_VOLUME = 0.8;
    static constexpr double _MAX_MUSIC_VOLUME = 0.4, _MIN_MUSIC_VOLUME = 0.1;

    static void loadPreferences();
    static void loadAll() { loadPreferences(); }
    static bool isSoundEnabled();
    static bool isMusicEnabled();
    static void turnSoundOnOff();
    static void turnMusicOnOff();

    static void playSound(const std::string& id);
    // Adds a sound to the queue that `playPostSounds` plays. A sound that is already in the queue is not added again.
    static void addPostSound(const std::string& id);
    static void playPostSounds(); // called by the playing field in each game step

    // Replaces the current music. Does nothing if the previous call had the same `id`, even if `stopSound` has stopped the music
    // since then.
    static void playMusic(const std::string& id); // repeats the music until other music is played
    static void playMusicOnce(const std::string& id);
    static void stopSound(const std::string& id); // does nothing if `id` is not the current music
    static void setPaused(bool isPaused);         // true: stops all sounds; false: restarts the music and the ambient sounds
    static void doSilenceMusic();
    static void doLoudMusic();

    static void playAmbientSound(const std::string& id); // repeats the sound until it is stopped
    static void stopAmbientSound(const std::string& id);
    static void stopAllAmbientSounds();
};

} // namespace hollyfen
