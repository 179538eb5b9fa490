#pragma once

#include "base/sound/MSound.h"

namespace hollyfen {

// Plays effects, music (one track at a time) and ambient loops. The player can switch off effects and music separately. Both are
// off until `loadPreferences` has read the settings.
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
    // Queues the sound of a change on the field. The field plays all queued sounds in its next frame, each sound only once.
    static void addPostSound(const std::string& id);
    static void playPostSounds();

    // Replaces the current track; if `id` already plays, it continues.
    static void playMusic(const std::string& id, bool loop = true);
    static void stopSound(const std::string& id); // stops the music if `id` is the current track
    static void pause(bool stop);                 // true: silence; false: resumes effects, restarts the music
    static void doSilenceMusic();
    static void doLoudMusic();

    static void playAmbientSound(const std::string& id, bool loop = true);
    static void stopAmbientSound(const std::string& id);
    static void stopAllAmbientSounds();
};

} // namespace hollyfen
