#pragma once

#include "base/sound/MSound.h"

namespace hollyfen {

// Effects, one track of music at a time, and loops that go with a place. The player's two switches are kept in the settings; both
// read false until `loadPreferences`.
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
    // Effects of what changes on the field: it plays them with its next picture, together and each only once.
    static void addPostSound(const std::string& id);
    static void playPostSounds();

    static void playMusic(const std::string& id, bool loop = true); // in place of the last track; the same one just goes on
    static void stopSound(const std::string& id);                   // of a track
    static void pause(bool stop);                                   // true: silence; false: the track begins again
    static void doSilenceMusic();
    static void doLoudMusic();

    static void playAmbientSound(const std::string& id, bool loop = true);
    static void stopAmbientSound(const std::string& id);
    static void stopAllAmbientSounds();
};

} // namespace hollyfen
